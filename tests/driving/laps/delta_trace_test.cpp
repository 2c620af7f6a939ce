/*
 * Drives three practice laps of a game into the store, then builds the delta trace of each lap
 * against its reference. The total at the end of a trace must equal the difference of the two
 * stored lap times to within 0.15 s.
 */
#include "driving/laps/delta_trace.h"

#include "base/log.h"
#include "driving/step_in_store.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

namespace {

struct DeltaTrace : testing::TestWithParam<const char*>, StepInStore {
    LogCapture log;
};

TEST_P(DeltaTrace, ends_at_the_difference_of_the_two_lap_times) {
    LockStep driven(GetParam(), {.kind = simulator::Kind::practice, .cars = 1, .laps = 3});
    ASSERT_TRUE(driven.connect());
    game = driven.kind;
    while (driven.time < driven.drive.end()) {
        driven.go_on(0.1);
        // The clock of the step goes on by the same 0.1 s as the game, frame or no frame, so that
        // both measure equal times.
        clock.advance(std::chrono::milliseconds(100));
        if (const auto frame = telemetry_read_frame(*driven.active, driven.clock.now()))
            run(next_tick(*frame));
    }

    const auto db = store.lock();
    const auto [track, car] =
        db->row<std::string, std::string>("SELECT track_name, car_name FROM sessions").value();
    std::map<std::int64_t, double> times;
    const auto laps =
        db->rows<std::int64_t, double>("SELECT lap_id, lap_time FROM laps WHERE lap_time > 0").value();
    for (const auto& [lap, time] : laps) times[lap] = time;
    ASSERT_EQ(times.size(), 3U);
    double largest = 0;
    for (const auto& [lap, time] : times) {
        const auto traces = get_delta_traces(*db, lap, {track}, {car}).value().value();
        // This is 0 for the lap that is its own reference. at() throws if the reference is a lap
        // without a time.
        const double apart = time - times.at(traces.reference_lap_id);
        EXPECT_NEAR(driving::delta_trace(lap, traces, texts).value().total_delta, apart, 0.15) << lap;
        largest = std::max(largest, apart);
    }
    EXPECT_GT(largest, 0.3) << "else any small number would pass";
}

INSTANTIATE_TEST_SUITE_P(, DeltaTrace, testing::Values("acc", "lmu"));

}
