#pragma once
#include "app/state.h"
#include "broadcast/commentary/endpoints.h"

namespace app {

struct Coaching;
struct Overlays;
struct Tracks;
struct Voice;

struct CommentaryAssets {
    commentary::Pools lines;
    commentary::ColourLineChecks checks;
};
[[nodiscard]] Result<CommentaryAssets> read_commentary_assets();

// The booth of the broadcast edition. In the other it never gets a tick.
struct Commentary {
    Commentary(AppState& state, settings::SettingsStore& settings, CommentaryAssets assets,
               const Tracks& tracks, Voice& voice, Overlays& overlays);

    Guarded<broadcast::ReplayTracker> replays;  // that the director asks for
    commentary::Booth booth;
};

}
