/*
 * Feeds one made-up result at a time through telemetry_read_frame and checks what is left of it.
 * The fixture holds a reader that answers with whatever the test put in, a clock moved by hand and
 * a capture of the log. Implausible numbers are blanked within a frame, while an impossible
 * distance costs the whole frame. Errors give no frame, and their traces are the log lines and the
 * remembered menu context, which last from one read to the next.
 */
#include "telemetry/reader/active_reader.h"

#include "base/log.h"

#include <gtest/gtest.h>

#include <cmath>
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
};

struct Reading : testing::Test {
    LogCapture log;
    ManualClock clock;
    // The clock has to be declared before this member, since its time is read here. Starting
    // last_error_log_at at that time means that the first error is not logged at once.
    ActiveReader active{.reader = std::make_unique<ScriptedReader>(),
                        .game = names::GameKind::ACC,
                        .last_error_log_at = clock.now()};
    // The downcast holds because active.reader is the ScriptedReader made above. An empty result
    // stands for a dropped frame as well as for an error.
    std::optional<TelemetryData> read(tl::expected<TelemetryData, TelemetryError> next) {
        static_cast<ScriptedReader&>(*active.reader).next = std::move(next);
        return telemetry_read_frame(active, clock.now());
    }
};

TEST_F(Reading, drops_positions_that_no_track_has) {
    TelemetryData frame;
    // The bound itself still counts as a position: 100,000 is kept, and -100,000.1 is dropped.
    frame.player_world_position = Vec3{1, 2, 100'000};
    frame.opponents.opponents.resize(2);
    frame.opponents.opponents[0].world_position = Vec3{std::numeric_limits<float>::quiet_NaN(), 0, 0};
    frame.opponents.opponents[1].world_position = Vec3{-100'000.1F, 0, 0};
    const auto read_back = read(frame);
    EXPECT_TRUE(read_back->player_world_position);
    EXPECT_FALSE(read_back->opponents.opponents[0].world_position
                 || read_back->opponents.opponents[1].world_position);
}

TEST_F(Reading, takes_numbers_that_no_car_has_for_not_published) {
    constexpr std::int32_t most = std::numeric_limits<std::int32_t>::max();
    for (const float wild : {1e7F, -1e7F, 3.4e38F, std::numeric_limits<float>::infinity(), NAN}) {
        TelemetryData frame{.lap_number = most, .last_lap_time_ms = most, .speed = 300, .oil_temp = wild};
        // One bad wheel is enough to make temperature, pressure and wear untold for all four.
        // Suspension travel loses just that wheel, which becomes 0.
        frame.tyre_core_temp = frame.tyre_pressure = frame.tyre_wear = frame.suspension_travel =
            Wheels{wild, 90, 90, 90};
        frame.fuel = frame.fuel_capacity = wild;
        frame.mfd_fuel_to_add = wild;
        frame.opponents.player_position = most;
        frame.opponents.gap_to_ahead = wild;
        frame.opponents.opponents.push_back({.lap_number = -most, .race_position = most});
        const TelemetryData got = read(frame).value();
        for (const auto& wheels : {got.tyre_core_temp, got.tyre_pressure, got.tyre_wear})
            EXPECT_FALSE(wheels.is_told()) << wild;
        EXPECT_EQ(got.suspension_travel, (Wheels{0, 90, 90, 90})) << wild;
        EXPECT_FALSE(got.oil_temp.is_told()) << wild;
        for (const std::int32_t count : {got.lap_number, got.last_lap_time_ms, got.opponents.player_position,
                                         got.opponents.opponents[0].lap_number})
            EXPECT_EQ(count, 0);
        for (const auto& litres : {got.fuel, got.fuel_capacity, got.mfd_fuel_to_add})
            EXPECT_FALSE(litres.is_told()) << wild;
        EXPECT_FALSE(got.opponents.gap_to_ahead || got.opponents.opponents[0].race_position);
        // A plausible value beside the wild ones has to come through unchanged.
        EXPECT_EQ(got.speed, 300);
    }
    EXPECT_FALSE(read(TelemetryData{.fuel_capacity = -5.0F})->fuel_capacity.is_told());
}

TEST_F(Reading, drops_a_frame_from_beyond_any_track) {
    for (const float metres : {3e8F, -3e8F, NAN}) EXPECT_FALSE(read(TelemetryData{.distance = metres}));
    for (const float metres : {72'000.0F, -300.0F}) EXPECT_TRUE(read(TelemetryData{.distance = metres}));
}

TEST_F(Reading, logs_a_lost_game_every_five_seconds_and_a_silent_one_never) {
    // The 300 ticks last 9.9 s. The lost game is first logged at tick 151, after 152 * 33 ms =
    // 5.016 s, and the next line would be due after 10.016 s, so one line is expected.
    for (int tick = 0; tick < 300; ++tick) {
        clock.advance(33ms);
        EXPECT_FALSE(read(tl::unexpected(TelemetryError{tick % 2 ? Kind::GameNotRunning : Kind::NoNewData})));
    }
    EXPECT_EQ(log.count("Telemetry connection lost"), 1U);
    // Moves past the pause since the last line, so the first torn read is logged and the second,
    // at the same instant, is not.
    clock.advance(5s);
    read(tl::unexpected(TelemetryError{Kind::ParseError, "torn"}));
    read(tl::unexpected(TelemetryError{Kind::ParseError, "torn"}));
    EXPECT_EQ(log.count("Telemetry read error: Data parse error: torn"), 1U);
}

TEST_F(Reading, remembers_what_the_menus_say_until_a_frame_comes) {
    const MenuContext chosen{"Porsche", "spa", {}};
    read(tl::unexpected(TelemetryError{Kind::GameInMenus, {}, chosen}));
    read(tl::unexpected(TelemetryError{Kind::GameInMenus, {}, MenuContext{"Porsche", "", {}}}));
    EXPECT_EQ(active.menu_context, chosen);
    read(TelemetryData{});
    EXPECT_FALSE(active.menu_context);
}

}
