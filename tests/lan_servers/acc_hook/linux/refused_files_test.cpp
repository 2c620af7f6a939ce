#include "lan_servers/acc_hook/installer_fixture.h"

#include <sys/resource.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <thread>

namespace lan_servers {
namespace {

namespace fs = std::filesystem;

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
