#include "base/log.h"
#include "driving/step_in_store.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

#include <array>

namespace {

struct StoredLaps : testing::TestWithParam<const char*>, StepInStore {
    LogCapture log;
};

// Out of the garage, three laps and back. What changes at the line does not change at once.
TEST_P(StoredLaps, have_the_game_s_time_and_three_sectors) {
    LockStep driven(GetParam(), {.kind = simulator::Kind::practice, .cars = 1, .runs = {3}});
    ASSERT_TRUE(driven.connect());
    game = driven.kind;
    phase.reset();
    config->coaching.enabled = false;
    while (driven.time < driven.drive.end()) {
        const simulator::CarState car = driven.drive.at(driven.time).cars[0];
        const bool at_line = car.lap_fraction > 0.995 || car.lap_fraction < 0.01;
        // Steps are finer around the line, where lap number, times and sectors change one after
        // another and a coarse step could skip the states in between.
        const double seconds = at_line ? 0.033 : 0.1;
        driven.go_on(seconds);
        // The store's side has a clock of its own, which must keep pace with the game's.
        clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(seconds)));
        if (const auto frame = telemetry_read_frame(*driven.active, driven.clock.now()))
            run(next_tick(*frame));
    }

    std::vector<double> times;
    for (const simulator::Happening& happening : driven.drive.happenings())
        if (happening.what == simulator::Happening::What::lap) times.push_back(*happening.time_ms / 1000.0);
    times.pop_back();  // into the pit lane
    // A missing sector is read as 0 and then fails the check for more than 40 s.
    const auto laps = store.lock()
                          ->rows<double, double, double, double>(
                              "SELECT lap_time, IFNULL(sector_1_time, 0), IFNULL(sector_2_time, 0), "
                              "IFNULL(sector_3_time, 0) FROM laps WHERE excluded_from_coaching = 0 "
                              "AND lap_time > 0 ORDER BY lap_id")
                          .value();
    ASSERT_EQ(laps.size(), times.size());
    for (std::size_t i = 0; i < laps.size(); ++i) {
        const auto& [time, first, second, third] = laps[i];
        EXPECT_NEAR(time, times[i], 0.002);
        EXPECT_NEAR(first + second + third, time, 0.15);
        EXPECT_GT(std::min({first, second, third}), 40);
    }
}

INSTANTIATE_TEST_SUITE_P(, StoredLaps, testing::Values("acc", "ac", "ac_evo", "iracing", "lmu", "raceroom"));

}
