/*
 * Checks two helpers that depend on the passing of time, both with a clock moved by hand. The
 * driving clock is stepped through one continuous story, in which every row builds on the state
 * left by those before. Refusals counts repeated events and reports them at intervals.
 */
#include "telemetry/shared/driving_clock.h"

#include "telemetry/shared/refusals.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace std::chrono_literals;

namespace {

TEST(DrivingClock, moves_with_the_driving_alone) {
    struct Row {
        const char* what;
        double game_clock;
        std::int32_t lap_ms, last_lap_ms;
        bool is_live;
        double timestamp;
    };
    DrivingClock driving;
    ManualClock clock;
    // Each row comes 100 ms after the last. Over the line the step is what was left of the old lap
    // plus the new one: 450 - 400 + 30 = 80 ms. A jump to 90,000 ms adds just the 100 ms that
    // really passed.
    for (const Row& row : {Row{"starts at the game's clock", 86'390, 0, 0, true, 86'390},
                           {"on the grid", 86'390, 0, 0, true, 86'390.1},
                           {"the lap begins", 86'395, 100, 0, true, 86'390.2},
                           {"paused", 86'395, 100, 0, false, 86'390.2},
                           {"midnight", 0, 200, 0, true, 86'390.3},
                           {"the lap time lags", 0, 200, 0, true, 86'390.4},
                           {"and catches up", 0, 400, 0, true, 86'390.5},
                           {"over the line", 5, 30, 450, true, 86'390.58},
                           {"a jump", 5, 90'000, 450, true, 86'390.68},
                           {"back to the pits", 5, 0, 450, true, 86'390.78},
                           {"restarted", 2, 0, 0, true, 2}}) {
        clock.advance(100ms);
        const TelemetryData frame{.last_lap_time_ms = row.last_lap_ms, .current_lap_time_ms = row.lap_ms};
        EXPECT_NEAR(driving.timestamp(frame, {row.game_clock, row.is_live, clock.now()}), row.timestamp, 1e-6)
            << row.what;
    }
}

TEST(Refusals, are_told_now_and_then_with_their_count) {
    Refusals refusals;
    ManualClock clock;
    EXPECT_EQ(refusals.count(clock.now()), 1U);
    for (int i = 0; i < 500; ++i) EXPECT_FALSE(refusals.count(clock.now()));
    clock.advance(10s);
    // The 500 silent ones and this one; the first was already told.
    EXPECT_EQ(refusals.count(clock.now()), 501U);
}

}
