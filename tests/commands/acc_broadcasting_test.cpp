#include "commands/acc_broadcasting.h"

#include "database/store_folder.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"
#include "settings/temporary_settings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace commands {
namespace {

TEST(AccBroadcasting, the_file_is_read_and_only_made_on_request) {
    settings::TemporarySettings settings;
    const auto store = settings.start();
    const StoreFolder documents;
    const auto file = documents.path / "Assetto Corsa Competizione/Config/broadcasting.json";
    const auto sync = [&](bool create) { return sync_acc_broadcasting(documents.path, create, *store); };
    EXPECT_FALSE(sync(false).value().found || exists(file));
    EXPECT_TRUE(sync(true).value().found && exists(file));
    EXPECT_EQ(sync(false).value().port, 9000);

    std::string utf16;
    for (const char c : std::string_view(R"({"updListenerPort": 9100, "connectionPassword": "pit"})"))
        utf16 += {c, '\0'};
    ASSERT_TRUE(platform::replace_file(file, utf16));
    EXPECT_EQ(sync(false).value().port, 9100);
    EXPECT_EQ(store->get()->telemetry.acc_broadcasting_password, "pit");

    ASSERT_TRUE(platform::replace_file(
        file, R"({"updListenerPort": 0, "connectionPassword": "", "commandPassword": "x"})"));
    EXPECT_EQ(sync(false).value().port, 0);
    EXPECT_EQ(sync(true).value().port, 9100);
    EXPECT_EQ(sync(false).value().port, 9100);
    EXPECT_EQ(store->get()->telemetry.acc_broadcasting_password, "");
    EXPECT_THAT(platform::read_file(file).value(), testing::HasSubstr(R"("commandPassword":"x")"));

    ASSERT_TRUE(platform::replace_file(file, "no JSON"));
    EXPECT_FALSE(sync(true).value().is_readable);
    EXPECT_EQ(std::filesystem::path(sync(true).value().file), file);
    EXPECT_EQ(platform::read_file(file), "no JSON");
    EXPECT_EQ(store->get()->telemetry.acc_broadcasting_port, 9100);
}

}
}
