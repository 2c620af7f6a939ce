#include "shell/driven_shell.h"
#include "shell/packed_pages.h"

#include <gtest/gtest.h>
#include <windows.h>

namespace shell {
namespace {

TEST(Covered, a_page_behind_a_game_sleeps_until_the_game_has_gone) {
    DrivenShell& shell = DrivenShell::the(packed::shell_pages);
    Window& window = shell.open({.label = "main"});
    window.show();
    const auto becomes = [&](const char* hidden) {
        return shell.wait([&] { return shell.run(window, "return document.hidden") == hidden; });
    };
    EXPECT_TRUE(becomes("false"));
    const HWND game =
        CreateWindowExW(0, L"STATIC", L"Game", WS_POPUP | WS_VISIBLE, 0, 0, GetSystemMetrics(SM_CXSCREEN),
                        GetSystemMetrics(SM_CYSCREEN), nullptr, nullptr, nullptr, nullptr);
    SetForegroundWindow(game);
    EXPECT_TRUE(becomes("true"));
    DestroyWindow(game);
    EXPECT_TRUE(becomes("false"));
    shell.close("main");
}

}
}
