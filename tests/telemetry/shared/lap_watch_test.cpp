#include "telemetry/shared/lap_watch.h"

#include <gtest/gtest.h>

using telemetry::LapWatch;

namespace {

TEST(LapWatch, a_time_trial_begun_anew_takes_its_lap_back_and_is_timed_from_the_line) {
    LapWatch laps;
    std::int32_t last_lap = 90'000;
    const auto expect = [&](std::int32_t lap, std::optional<std::int32_t> time, std::uint32_t from_line,
                            std::uint32_t taken_back) {
        laps.follow({.lap = lap, .lap_time_ms = time, .last_lap_ms = last_lap});
        EXPECT_EQ(laps.signs().laps_from_line, from_line) << lap << " " << time.value_or(-1);
        EXPECT_EQ(laps.signs().laps_taken_back, taken_back) << lap << " " << time.value_or(-1);
    };
    expect(3, 40'000, 0, 0);
    expect(3, std::nullopt, 0, 1);  // the run-up
    expect(3, 16, 1, 1);
    expect(3, 95'000, 1, 1);
    last_lap = 95'100;
    expect(4, std::nullopt, 1, 1);  // the clock of the next lap stands at 0 for a moment
    expect(4, 16, 1, 1);
    expect(3, 80'000, 1, 2);  // a flashback over the line
}

}
