#include "app/subsystems/overlays.h"

#include "overlays/monitor_watch.h"

namespace app {

Overlays::Overlays(AppState& state, settings::SettingsStore& settings) {
    state.with_windows.emplace_back([this, &state, &settings] {
        monitor_watch = overlays::start_monitor_watch(state.windows, settings);
    });
}

}
