#include "commands/acc_broadcasting.h"
#include "new_folder.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <array>

namespace commands {
namespace {

// As long as it lives, this thread may write only where the rights of a file let it, even if it is root's.
class WithoutPrivilege {
public:
    WithoutPrivilege() {
        syscall(SYS_capget, &header_, before_.data());
        auto now = before_;
        now[0].effective &= ~(1U << CAP_DAC_OVERRIDE);
        syscall(SYS_capset, &header_, now.data());
    }
    ~WithoutPrivilege() { syscall(SYS_capset, &header_, before_.data()); }
    WithoutPrivilege(const WithoutPrivilege&) = delete;
    WithoutPrivilege& operator=(const WithoutPrivilege&) = delete;

private:
    __user_cap_header_struct header_{_LINUX_CAPABILITY_VERSION_3, 0};
    std::array<__user_cap_data_struct, 2> before_{};
};

TEST(AccBroadcasting, where_it_may_not_be_switched_on_the_driver_hears_which_file_to_change) {
    settings::TemporarySettings settings;
    const auto store = settings.start();
    const auto documents = new_folder("documents"), config = documents / "Assetto Corsa Competizione/Config";
    const auto file = config / "broadcasting.json";
    const std::string off = R"({"updListenerPort": 0, "connectionPassword": "", "commandPassword": ""})";
    create_directories(config);
    ASSERT_TRUE(platform::replace_file(file, off));
    permissions(config, std::filesystem::perms{0555});
    const auto synced = [&] {
        const WithoutPrivilege here;
        return sync_acc_broadcasting(documents, true, *store);
    }();
    permissions(config, std::filesystem::perms{0755});

    ASSERT_TRUE(synced);
    EXPECT_TRUE(synced->found && synced->is_readable);
    EXPECT_EQ(synced->port, 0) << "still off";
    EXPECT_EQ(synced->file, file);
    EXPECT_EQ(platform::read_file(file), off);
    remove_all(documents);
}

}
}
