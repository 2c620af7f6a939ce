/*
 * Drives a qualifying session in three games and checks where timing starts. The lap number cannot
 * show it, being 1 both on the way out and on the first timed lap, so the test watches
 * signs.laps_from_line from frame to frame and notes the lap number at each change.
 */
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

#include <tuple>

// In these games the way out of the garage shares its number with the first timed lap.
namespace {

// Holds the game's id and whether its garage lies before the line.
struct OutLap : testing::TestWithParam<std::tuple<const char*, bool>> {};

TEST_P(OutLap, ends_where_the_first_timed_lap_begins) {
    const auto [id, garage_before_line] = GetParam();
    LockStep game(id, {.kind = simulator::Kind::qualifying,
                       .cars = 2,
                       .runs = {1, 2},
                       .garage_before_line = garage_before_line});
    ASSERT_TRUE(game.connect());
    telemetry::TelemetryData before = game.after(0.5);
    EXPECT_TRUE(before.is_in_pit && before.is_in_pit_lane);
    EXPECT_EQ(before.lap_number, 1);
    const std::uint32_t counted = before.signs.laps_from_line;
    std::vector<std::int32_t> timed;
    while (game.time < game.drive.end() - 10) {
        const auto frame = game.step();
        ASSERT_TRUE(frame) << game.time;
        if (frame->signs.laps_from_line != before.signs.laps_from_line) {
            timed.push_back(frame->lap_number);
            EXPECT_FALSE(frame->is_in_pit_lane);
            // These limits make sure that the change is seen in the first frame behind the line
            // and not some way into the lap.
            EXPECT_LT(frame->distance, 10);
            EXPECT_LT(frame->current_lap_time_ms, 200);
            EXPECT_TRUE(frame->is_valid_lap);
        }
        before = *frame;
    }
    ASSERT_EQ(timed.size(), 2U);
    EXPECT_EQ(timed[0], 1);
    EXPECT_EQ(before.signs.laps_from_line, counted + 2);
    EXPECT_EQ(before.signs.times_gone_back, 0U);
}

// Three games with both garage positions make six runs.
INSTANTIATE_TEST_SUITE_P(Games, OutLap,
                         testing::Combine(testing::Values("f1", "ams2", "raceroom"), testing::Bool()));

}
