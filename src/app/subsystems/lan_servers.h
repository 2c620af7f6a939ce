#pragma once
#include "app/state.h"
#include "lan_servers/acc_hook/installer.h"
#include "lan_servers/acc_hook/server_block.h"
#include "settings/settings_store.h"

namespace app {

struct LanServers {
    LanServers(AppState& state, const settings::SettingsStore& settings, platform::wine::GameBlocks& games);

    lan_servers::AccInstallation acc;
    lan_servers::AccHook acc_hook;
    lan_servers::ServerBlock server_block;
};

}
