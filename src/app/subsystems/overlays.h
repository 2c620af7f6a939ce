#pragma once
#include "app/state.h"
#include "settings/settings_store.h"

namespace app {

struct Overlays {
    Overlays(AppState& state, settings::SettingsStore& settings);

    std::jthread monitor_watch;
};

}
