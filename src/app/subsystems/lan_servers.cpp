#include "app/subsystems/lan_servers.h"

#include "app/subsystems/account.h"
#include "base/log.h"
#include "platform/folders.h"

namespace app {

LanServers::LanServers(AppState& state, settings::SettingsStore& settings, Account& account,
                       platform::GameBlocks& games)
    : acc(platform::home_folder().value_or("/")),
      acc_hook(acc, {.shipped = platform::program_file().parent_path() / "resources/acc/hid.dll",
                     .installed = state.folders.data / "installed_acc_hooks.txt"}),
      server_block(games),
      server_list(settings, account.service, account.linked, server_block, state.clock) {
    state.pool.run("acc-hook",
                   [this, wanted = settings.get()->lan_servers.enabled] { acc_hook.keep_current(wanted); });
    state.modules.offer(acc_hook, server_block, server_list);
    account.link.reset_fetch_schedule = [this] { server_list.reset_fetch_schedule(); };
    state.with_windows.emplace_back([this] {
        log_info("[LAN_SERVERS] Starting background refresh task");
        refresh = start_thread("lan-refresh", [this](const std::stop_token& stop) {
            server_list.lan_servers_refresh_task(stop);
        });
        log_info("[LAN_SERVERS] Background refresh task started from setup hook");
    });
}

}
