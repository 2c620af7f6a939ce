#pragma once
#include "base/log.h"
#include "lan_servers/acc_hook/installer.h"
#include "lan_servers/acc_hook/steam_home.h"

#include <gtest/gtest.h>

namespace lan_servers {

struct Installer : testing::Test, SteamHome {
    LogCapture log;
    Path shipped = home / "program/resources/acc/hid.dll", win64 = game / "AC2/Binaries/Win64";
    Path target = win64 / "hid.dll", backup = win64 / "hid.dll.corvex_backup";
    std::vector<std::string> programs{"explorer.exe"};
    AccInstallation acc{home};
    AccHook hook{acc, {.shipped = shipped, .installed = home / "installed.txt"}, [this] { return programs; }};

    Installer() { write(shipped, "hook 1"); }

    [[nodiscard]] std::ptrdiff_t files() const {
        return std::distance(std::filesystem::directory_iterator(win64), {});
    }
};

}
