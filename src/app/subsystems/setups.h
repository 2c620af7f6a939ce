#pragma once
#include "app/state.h"
#include "settings/settings_store.h"
#include "setups/baselines/baseline_store.h"

namespace app {

// The baseline setups of the game that is selected.
struct Setups {
    Setups(AppState& state, settings::SettingsStore& settings);

    setups::BaselineStore baselines;
    std::shared_ptr<void> subscription;
};

}
