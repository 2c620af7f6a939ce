#include "base/log.h"
#include "commands/all.h"
#include "lan_servers/acc_hook/installer.h"
#include "lan_servers/acc_hook/steam_home.h"

#include <gtest/gtest.h>

namespace commands {
namespace {

TEST(AccHookCommands, answer_as_the_pages_expect) {
    const LogCapture log;
    const lan_servers::SteamHome steam;
    const lan_servers::AccInstallation acc(steam.home);
    const lan_servers::AccHookFiles files{.shipped = steam.home / "hid.dll",
                                          .installed = steam.home / "installed.txt"};
    steam.write(files.shipped, "hook");
    bool readable = true;
    lan_servers::AccHook hook(acc, files, [&]() -> std::vector<std::string> {
        if (!readable) throw std::runtime_error("no /proc");
        return {"explorer.exe"};
    });
    Commands commands;
    add_acc_hook(commands);
    const auto ask = [&](const char* command) {
        return commands.find(command)->run({.arguments = "{}"}, Modules(hook)).json;
    };

    EXPECT_EQ(ask("get_acc_hook_status"), R"("not_installed")");
    EXPECT_EQ(std::filesystem::path(from_json<std::string>(ask("install_acc_hook")).value()),
              steam.game / "AC2/Binaries/Win64/hid.dll");
    EXPECT_EQ(ask("get_acc_hook_status"), R"("installed")");
    EXPECT_EQ(ask("uninstall_acc_hook"), "null");
    EXPECT_EQ(ask("is_acc_running"), "false");
    readable = false;
    EXPECT_EQ(ask("is_acc_running"), R"("ACC process check failed: no /proc")");
}

}
}
