/*
 * Prepares corner data through the store's write side, then offers the track data to the modules,
 * even when it came without briefings.
 */
#include "app/subsystems/tracks.h"

#include "base/log.h"
#include "tracks/builtin_tracks.h"

namespace app {

Tracks::Tracks(AppState& state, Storage& storage) {
    tracks::init_corner_data(*storage.store->write.lock());
    state.progress.reached("Corner data initialized");
    if (data.briefings.empty())
        log_info("[STARTUP] Failed to initialize track briefings: Failed to load track briefings");
    else
        state.progress.reached("Track briefings initialized");
    state.modules.offer(data);
}

}
