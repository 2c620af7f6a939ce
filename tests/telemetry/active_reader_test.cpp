/*
 * Tests what happens between a game's reader and the rest of the program: impossible positions are
 * removed, errors are logged at a limited rate and menu choices are remembered. A scripted reader
 * returns whatever result the test hands to read, and the manual clock decides when a log line is
 * due again.
 */
#include "telemetry/reader/active_reader.h"

#include "base/log.h"

#include <gtest/gtest.h>

#include <limits>

using namespace telemetry;
using namespace std::chrono_literals;
using Kind = TelemetryError::Kind;

namespace {

// Answers what the test puts in.
struct ScriptedReader final : TelemetryReader {
    tl::expected<TelemetryData, TelemetryError> next;
    tl::expected<void, TelemetryError> connect() override { return {}; }
    tl::expected<TelemetryData, TelemetryError> read_frame() override { return next; }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Test"; }
    [[nodiscard]] FeatureFlags feature_flags() const override { return {}; }
};

struct Reading : testing::Test {
    LogCapture log;
    ManualClock clock;
    ActiveReader active{.reader = std::make_unique<ScriptedReader>(),
                        .game = names::GameKind::ACC,
                        .last_error_log_at = clock.now()};
    std::optional<TelemetryData> read(tl::expected<TelemetryData, TelemetryError> next) {
        // The cast holds because the fixture puts a ScriptedReader into active and no test
        // replaces it.
        static_cast<ScriptedReader&>(*active.reader).next = std::move(next);
        return telemetry_read_frame(active, clock.now());
    }
};

TEST_F(Reading, drops_positions_that_no_track_has) {
    TelemetryData frame;
    // The limit itself is allowed: 100,000 stays, while 100,000.1 and a value that is not a number
    // are dropped.
    frame.player_world_position = Vec3{1, 2, 100'000};
    frame.opponents.opponents.resize(2);
    frame.opponents.opponents[0].world_position = Vec3{std::numeric_limits<float>::quiet_NaN(), 0, 0};
    frame.opponents.opponents[1].world_position = Vec3{-100'000.1F, 0, 0};
    const auto read_back = read(frame);
    EXPECT_TRUE(read_back->player_world_position);
    EXPECT_FALSE(read_back->opponents.opponents[0].world_position
                 || read_back->opponents.opponents[1].world_position);
}

TEST_F(Reading, logs_a_lost_game_every_five_seconds_and_a_silent_one_never) {
    // The 300 ticks last 9.9 s. The wait starts at the fixture's creation, so one line falls due
    // after 5 s and the next would come only after 10 s. The ticks with NoNewData add nothing.
    for (int tick = 0; tick < 300; ++tick) {
        clock.advance(33ms);
        EXPECT_FALSE(read(tl::unexpected(TelemetryError{tick % 2 ? Kind::GameNotRunning : Kind::NoNewData})));
    }
    EXPECT_EQ(log.count("Telemetry connection lost"), 1U);
    clock.advance(5s);
    read(tl::unexpected(TelemetryError{Kind::ParseError, "torn"}));
    // Comes at the same instant as the one before and is therefore not logged.
    read(tl::unexpected(TelemetryError{Kind::ParseError, "torn"}));
    EXPECT_EQ(log.count("Telemetry read error: Data parse error: torn"), 1U);
}

TEST_F(Reading, remembers_what_the_menus_say_until_a_frame_comes) {
    const MenuContext chosen{"Porsche", "spa", {}};
    read(tl::unexpected(TelemetryError{Kind::GameInMenus, {}, chosen}));
    // This report lacks the track, and the one learned before must not be lost through it.
    read(tl::unexpected(TelemetryError{Kind::GameInMenus, {}, MenuContext{"Porsche", "", {}}}));
    EXPECT_EQ(active.menu_context, chosen);
    read(TelemetryData{});
    EXPECT_FALSE(active.menu_context);
}

}
