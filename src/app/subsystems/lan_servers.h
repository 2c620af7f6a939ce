#pragma once
#include "app/state.h"
#include "lan_servers/acc_hook/installer.h"
#include "settings/settings_store.h"

namespace app {

struct LanServers {
    LanServers(AppState& state, const settings::SettingsStore& settings);

    lan_servers::AccInstallation acc;
    lan_servers::AccHook acc_hook;
};

}
