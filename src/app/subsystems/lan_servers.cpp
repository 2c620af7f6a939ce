#include "app/subsystems/lan_servers.h"

#include "platform/folders.h"

namespace app {

LanServers::LanServers(AppState& state, const settings::SettingsStore& settings,
                       platform::wine::GameBlocks& games)
    : acc(platform::home_folder().value_or("/")),
      acc_hook(acc, {.shipped = platform::program_file().parent_path() / "resources/acc/hid.dll",
                     .installed = state.folders.data / "installed_acc_hooks.txt"}),
      server_block(games) {
    state.pool.run("acc-hook",
                   [this, wanted = settings.get()->lan_servers.enabled] { acc_hook.keep_current(wanted); });
    state.modules.offer(acc_hook, server_block);
}

}
