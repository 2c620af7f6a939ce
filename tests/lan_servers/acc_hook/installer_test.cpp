#include "lan_servers/acc_hook/installer_fixture.h"

#include <array>
#include <thread>

namespace lan_servers {
namespace {

namespace fs = std::filesystem;

TEST_F(Installer, the_status_follows_the_file_in_the_game) {
    using enum AccHookStatus;
    EXPECT_EQ(hook.status(), NotInstalled);
    EXPECT_EQ(hook.install(), target);
    EXPECT_EQ(hook.status(), Installed);
    write(target, "hook !");
    EXPECT_EQ(hook.status(), Outdated);
    fs::remove(shipped);
    EXPECT_EQ(hook.status(), Installed);
    EXPECT_TRUE(log.has("Cannot verify hook version - bundled DLL not found"));
    EXPECT_EQ(hook.install().error().text, "Hook DLL not found in app resources: " + shipped.string());

    const AccInstallation none(home / "none");
    AccHook without_game(none, {.shipped = target});
    EXPECT_EQ(without_game.status(), AccNotFound);
    EXPECT_EQ(without_game.install().error().text, "ACC detection failed: Steam not found in registry");
}

TEST_F(Installer, the_user_s_own_library_comes_back_after_any_number_of_updates) {
    const std::string own("their\0 own\r\n", 12);
    write(target, own);
    for (const char* version : {"hook 1", "hook 2", "hook 2", "hook 3"}) {
        write(shipped, version);
        ASSERT_TRUE(hook.install());
        EXPECT_EQ(read(target), version);
        EXPECT_EQ(read(backup), own);
        EXPECT_EQ(files(), 2);
    }
    ASSERT_TRUE(hook.uninstall());
    EXPECT_EQ(read(target), own);
    EXPECT_EQ(files(), 1);
    EXPECT_EQ(hook.uninstall().error().text,
              "Failed to delete hook DLL: " + target.string() + " is not the hook");
    EXPECT_EQ(read(target), own);
}

TEST_F(Installer, an_older_hook_is_no_library_of_the_user) {
    ASSERT_TRUE(hook.install());
    write(shipped, "hook 2");
    ASSERT_TRUE(hook.install());
    EXPECT_EQ(files(), 1);
    write(shipped, "hook 3");
    ASSERT_TRUE(hook.uninstall());
    EXPECT_EQ(files(), 0);
    EXPECT_TRUE(hook.uninstall()) << "there is nothing left to do";
}

TEST_F(Installer, a_library_that_was_put_over_the_hook_is_kept_too) {
    write(target, "first");
    ASSERT_TRUE(hook.install());
    for (int start = 0; start < 3; ++start) {
        write(target, "second");
        ASSERT_TRUE(hook.install());
    }
    EXPECT_EQ(read(backup), "first");
    EXPECT_EQ(read(backup.string() + ".16367aacb67a4a01"), "second");
    EXPECT_EQ(files(), 3);
}

TEST_F(Installer, changes_nothing_while_the_game_runs) {
    write(target, "own");
    for (const char* program : {"ACC.exe", "AC2-Win64-Shipping.exe"}) {
        programs = {"explorer.exe", program};
        constexpr const char* running =
            "ACC is currently running. Please close ACC before installing/uninstalling the hook.";
        EXPECT_EQ(hook.install().error().text, running);
        EXPECT_EQ(hook.uninstall().error().text, running);
    }
    EXPECT_EQ(read(target), "own");
    EXPECT_EQ(files(), 1);
}

TEST_F(Installer, touches_nothing_but_a_plain_file) {
    const Path precious = home / "precious";
    write(precious, "precious");
    fs::create_directories(win64);
    const std::string error = target.string() + " is not a plain file";
    const auto expect_refusal = [&] {
        EXPECT_EQ(hook.install().error().text, "Failed to create backup: " + error);
        EXPECT_EQ(hook.uninstall().error().text, "Failed to delete hook DLL: " + error);
        EXPECT_EQ(files(), 1);
    };
    fs::create_symlink(precious, target);
    expect_refusal();
    EXPECT_EQ(read(precious), "precious");
    fs::remove(target);
    fs::create_directory(target);
    expect_refusal();
}

}
}
