#include "commands/game_connection.h"

#include "base/log.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>

#include <thread>

namespace commands {
namespace {

using telemetry::TelemetryError;

struct Reader final : telemetry::TelemetryReader {
    tl::expected<void, TelemetryError> connect() override { return {}; }
    tl::expected<telemetry::TelemetryData, TelemetryError> read_frame() override { return {}; }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Old game"; }
};

struct Switching : testing::Test, settings::TemporarySettings {
    LogCapture log;
    std::unique_ptr<settings::SettingsStore> store = start();
    telemetry::GameConnection connection;
    std::vector<names::GameKind> asked;
    bool there = true;
    int followed = 0;
    GameSwitch parts{
        connection, *store,
        [this](names::GameKind game,
               const telemetry::ReaderOptions&) -> tl::expected<telemetry::ActiveReader, TelemetryError> {
            asked.push_back(game);
            if (!there) return tl::unexpected(TelemetryError{TelemetryError::Kind::SharedMemoryNotFound});
            return telemetry::ActiveReader{.reader = std::make_unique<Reader>(), .game = game};
        },
        [this] { ++followed; }};
};

TEST_F(Switching, an_unknown_game_changes_nothing) {
    const std::string before = file();
    EXPECT_EQ(switch_game(parts, "ACC").error().text, "Unknown game type: ACC");
    EXPECT_EQ(file(), before);
    EXPECT_TRUE(asked.empty());
}

TEST_F(Switching, the_selection_stays_when_the_game_is_not_there) {
    ASSERT_TRUE(switch_game(parts, "acc"));
    there = false;
    EXPECT_EQ(switch_game(parts, "lmu").error().text, "Failed to connect to lmu: Shared memory not found");
    EXPECT_FALSE(connection.reader.lock()->has_value());
    EXPECT_EQ(store->get()->telemetry.selected_game, "lmu");
    EXPECT_EQ(store->get()->ui.active_overlay_layout, "lmu");
    EXPECT_EQ(followed, 1);
    EXPECT_TRUE(log.has("Disconnecting from Old game before reconnecting..."));
}

TEST_F(Switching, new_broadcasting_settings_matter_only_to_their_game) {
    ASSERT_TRUE(switch_game(parts, "f1"));
    EXPECT_TRUE(reload_acc_broadcasting(parts));
    EXPECT_EQ(asked.size(), 1U);
    ASSERT_TRUE(switch_game(parts, "acc"));
    EXPECT_TRUE(reload_acc_broadcasting(parts));
    EXPECT_EQ(asked.size(), 3U);
}

TEST_F(Switching, the_loop_does_not_connect_meanwhile) {
    parts.connect = [this](names::GameKind game,
                           const auto&) -> tl::expected<telemetry::ActiveReader, TelemetryError> {
        std::jthread([&] { EXPECT_FALSE(connection.replacing.try_lock()); }).join();
        throw std::runtime_error("broken block of " + std::string(names::game(game).id));
    };
    EXPECT_EQ(switch_game(parts, "acc").error().text, "Game connect task failed: broken block of acc");
    EXPECT_TRUE(connection.replacing.try_lock());
}

}
}
