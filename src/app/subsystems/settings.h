#pragma once
#include "app/state.h"
#include "platform/secret_store.h"
#include "settings/settings_store.h"

namespace app {

struct Settings {
    explicit Settings(AppState& state);

    platform::SystemSecretStore secrets;
    settings::SettingsStore store;
    std::shared_ptr<void> pages_hear_of_changes;
};

}
