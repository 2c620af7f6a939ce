#include "lan_servers/acc_hook/installer.h"

#include "base/log.h"
#include "lan_servers/acc_hook/steam_home.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <thread>

namespace lan_servers {
namespace {

namespace fs = std::filesystem;

struct Installer : testing::Test, SteamHome {
    LogCapture log;
    Path shipped = home / "program/resources/acc/hid.dll", win64 = game / "AC2/Binaries/Win64";
    Path target = win64 / "hid.dll", backup = win64 / "hid.dll.corvex_backup";
    std::vector<std::string> programs{"explorer.exe"};
    AccInstallation acc{home};
    AccHook hook{acc, {.shipped = shipped, .installed = home / "installed.txt"}, [this] { return programs; }};

    Installer() { write(shipped, "hook 1"); }

    [[nodiscard]] std::ptrdiff_t files() const { return std::distance(fs::directory_iterator(win64), {}); }
};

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

// While it lives, every file breaks off at this size.
class SizeLimit {
public:
    explicit SizeLimit(rlim_t most) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit now{most, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &now);
    }
    ~SizeLimit() { setrlimit(RLIMIT_FSIZE, &before_); }
    SizeLimit(const SizeLimit&) = delete;
    SizeLimit& operator=(const SizeLimit&) = delete;

private:
    rlimit before_{};
};

TEST_F(Installer, a_copy_that_breaks_off_leaves_nothing) {
    const std::string own(5'000, 'o');
    write(target, own);
    {
        const SizeLimit limit(4'000);
        EXPECT_EQ(hook.install().error().text, "Failed to create backup: File too large");
    }
    EXPECT_EQ(read(target), own);
    EXPECT_EQ(files(), 1);

    write(shipped, std::string(9'000, 'h'));
    {
        const SizeLimit limit(8'000);
        EXPECT_EQ(hook.install().error().text, "Failed to copy hook DLL: File too large");
    }
    EXPECT_EQ(read(target), own);
    ASSERT_TRUE(hook.install());
    ASSERT_TRUE(hook.uninstall());
    EXPECT_EQ(read(target), own);
}

// Root is refused nothing, so for a while the test is somebody else.
class OrdinaryUser {
public:
    explicit OrdinaryUser(const fs::path& home) {
        if (!was_root_) return;
        for (const fs::path& way : {home.parent_path(), home.parent_path().parent_path()})
            fs::permissions(way, fs::perms(0011), fs::perm_options::add);
        bool done = chown(home.c_str(), id, id) == 0;
        for (const auto& entry : fs::recursive_directory_iterator(home))
            done &= chown(entry.path().c_str(), id, id) == 0;
        EXPECT_TRUE(done && seteuid(id) == 0);
    }
    ~OrdinaryUser() { EXPECT_TRUE(!was_root_ || seteuid(0) == 0); }
    OrdinaryUser(const OrdinaryUser&) = delete;
    OrdinaryUser& operator=(const OrdinaryUser&) = delete;

private:
    static constexpr uid_t id = 65534;
    bool was_root_ = geteuid() == 0;
};

TEST_F(Installer, says_when_rights_are_missing) {
    write(target, "own");
    const OrdinaryUser user(home);
    constexpr const char* denied = "Permission denied. Try running as administrator.";
    fs::permissions(target, fs::perms(0444));
    EXPECT_EQ(hook.install().error().text, denied);
    fs::permissions(target, fs::perms(0644));
    fs::permissions(win64, fs::perms(0555));
    EXPECT_EQ(hook.install().error().text, denied);
    EXPECT_EQ(hook.uninstall().error().text, denied);
    EXPECT_EQ(files(), 1);
    fs::permissions(win64, fs::perms(0755));
    EXPECT_TRUE(hook.install());
}

TEST_F(Installer, keeps_the_hook_current_at_the_start) {
    const auto says = [&](bool wanted, std::string_view text) {
        const std::size_t before = log.count(text);
        hook.keep_current(wanted);
        return log.count(text) == before + 1;
    };
    EXPECT_TRUE(says(false, "Auto-install skipped: lan_servers.enabled = false"));
    programs = {"acc.exe"};
    EXPECT_TRUE(says(true, "Auto-install skipped: ACC is running, will retry next startup"));
    EXPECT_FALSE(fs::exists(target));
    programs.clear();
    EXPECT_TRUE(says(true, "Auto-installing hook (was NotInstalled)"));
    EXPECT_TRUE(says(true, "Auto-install skipped: hook already up to date"));
    write(shipped, "hook 2");
    EXPECT_TRUE(says(true, "Auto-installing hook (was Outdated)"));
    EXPECT_EQ(read(target), "hook 2");
    fs::remove(shipped);
    EXPECT_TRUE(says(true, "Auto-install skipped: no bundled DLL resolvable"));
}

TEST_F(Installer, installations_at_the_same_time_keep_the_user_s_library) {
    write(target, "own");
    {
        std::array<std::jthread, 8> threads;
        for (std::jthread& thread : threads) thread = std::jthread([&] { EXPECT_TRUE(hook.install()); });
    }
    EXPECT_EQ(read(backup), "own");
    EXPECT_EQ(files(), 2);
}

}
}
