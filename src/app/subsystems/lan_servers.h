#pragma once
#include "app/state.h"
#include "lan_servers/acc_hook/installer.h"
#include "lan_servers/server_list.h"
#include "settings/settings_store.h"

namespace app {

struct Account;

struct LanServers {
    LanServers(AppState& state, settings::SettingsStore& settings, Account& account,
               platform::GameBlocks& games);

    lan_servers::AccInstallation acc;
    lan_servers::AccHook acc_hook;
    lan_servers::ServerBlock server_block;
    lan_servers::ServerList server_list;
    std::jthread refresh;
};

}
