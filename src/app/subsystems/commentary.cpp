/*
 * Reads the booth's lines and checks, builds the booth and, in the broadcast edition, steps it
 * from the overlays' commentary hook.
 */
#include "app/subsystems/commentary.h"

#include "app/subsystems/overlays.h"
#include "app/subsystems/tracks.h"
#include "app/subsystems/voice.h"

#include <random>

namespace app {

Result<CommentaryAssets> read_commentary_assets() {
    // Both sets must be readable; the first failure is returned instead of half the assets.
    return CommentaryAssets{TRY(commentary::Pools::read()), TRY(commentary::ColourLineChecks::read())};
}

Commentary::Commentary(AppState& state, settings::SettingsStore& settings, CommentaryAssets assets,
                       const Tracks& tracks, Voice& voice, Overlays& overlays)
    : booth({.clock = state.clock,
             .settings = settings,
             .briefings = tracks.data.briefings,
             .voice = voice.voice,
             .pool = state.pool,
             .model = commentary::make_booth_model(settings, state.folders.data),
             .replay_requests = replays},
            std::move(assets.lines), std::move(assets.checks), std::random_device{}()) {
    state.modules.offer(booth);
    // The booth exists and is offered in either edition, but without this hook nothing here steps
    // it.
    if (state.edition != names::Edition::broadcast) return;
    overlays.hooks.commentary = [this](const overlays::Moment& now, const overlays::Memory& memory) {
        booth.step(commentary::race_facts(now, memory));
        // Asked after the step, so the answer takes in what this moment brought.
        return booth.calls.disqualified();
    };
}

}
