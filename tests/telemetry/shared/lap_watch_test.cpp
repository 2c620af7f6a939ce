#include "telemetry/shared/lap_watch.h"

#include <gtest/gtest.h>

using telemetry::LapWatch;

namespace {

struct Watched {
    LapWatch laps;
    telemetry::TelemetryData frame{.last_lap_time_ms = 90'000};

    void expect(std::int32_t lap, std::int32_t clock_ms, std::uint32_t from_line, std::uint32_t gone_back) {
        frame.lap_number = lap;
        frame.current_lap_time_ms = clock_ms;
        laps.step(frame);
        EXPECT_EQ(frame.signs.laps_from_line, from_line) << lap << " " << clock_ms;
        EXPECT_EQ(frame.signs.times_gone_back, gone_back) << lap << " " << clock_ms;
    }
};

TEST(LapWatch, tells_where_a_lap_begins_and_that_the_driver_went_back) {
    Watched game{LapWatch(LapWatch::GoesBack::anywhere)};
    game.expect(3, 40'000, 0, 0);
    game.expect(3, 0, 0, 1);  // a time trial begun anew: the run-up
    game.expect(3, 16, 1, 1);
    game.expect(3, 95'000, 1, 1);
    game.frame.last_lap_time_ms = 95'100;
    game.expect(4, 0, 1, 1);  // the clock of the next lap stands at 0 for a moment
    game.expect(4, 16, 1, 1);
    game.expect(3, 80'000, 1, 2);  // a flashback over the line
    game.expect(3, 79'990, 1, 2);
    game.expect(3, 60'000, 1, 3);  // ... and one within the lap
}

TEST(LapWatch, knows_the_first_lap_also_where_the_way_out_of_the_pits_has_a_time) {
    Watched game{LapWatch(LapWatch::GoesBack::never)};
    game.frame.is_in_pit_lane = true;
    game.expect(1, 60'000, 0, 0);
    game.expect(1, 0, 0, 0);  // the line, in the pit lane
    game.expect(1, 10, 0, 0);
    game.frame.is_in_pit_lane = false;
    game.expect(1, 130'000, 0, 0);
    game.expect(1, 20, 1, 0);
    game.expect(1, 100'000, 1, 0);
    game.expect(2, 20, 1, 0);
}

}
