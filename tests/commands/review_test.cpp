/*
 * Compares two laps of known samples and turns one driving fault into its stored record, with
 * numbers small enough to work out by hand.
 */
#include "base/record/json.h"
#include "base/texts.h"
#include "driving/analyses/laps/weakness_record.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/laps/delta_trace.h"

#include <gtest/gtest.h>

namespace driving {
namespace {

TEST(DeltaTrace, compares_the_times_of_the_samples) {
    const database::DeltaTraces traces{
        .reference_lap_id = 7,
        .lap = {{0, 100, 0}, {50, 100, 2.05}, {100, 90, 4.3}, {150, 110, 6.1}, {230, 100, 9.3}},
        .reference = {{0, 100, 0}, {205, 100, 8.2}}};
    const auto data = delta_trace(1, traces, Texts(1)).value();
    ASSERT_EQ(data.points.size(), 5);
    // The reference ends at 205 m after 8.2 s. The lap is interpolated there between its samples
    // at 150 m and 230 m: 6.1 + 55 / 80 * 3.2 = 8.3 s.
    EXPECT_NEAR(data.total_delta, 0.1, 1e-5);
    // The gap is 0.05 s at 50 m and 0.3 s at 100 m, where the lap does 90 km/h against 100.
    EXPECT_EQ(data.critical_losses.at(0).description,
              "0.25 s lost at 100 m, with 10.0 km/h between the laps.");
    EXPECT_NEAR(data.critical_gains.at(0).delta, 0.2, 1e-5);
}

TEST(DeltaTrace, a_recording_that_began_late_is_no_gain) {
    const database::DeltaTraces traces{.lap = {{200, 180, 0}, {1000, 180, 16.5}},
                                       .reference = {{0, 180, 0}, {1000, 180, 20}}};
    // Only the shared stretch counts: from 200 m to 1000 m the reference needs 16 s and the lap
    // 16.5 s.
    EXPECT_NEAR(delta_trace(1, traces, Texts(1)).value().total_delta, 0.5, 1e-5);
}

TEST(TopWeakness, has_its_stored_name_and_advice) {
    const auto record =
        record_of({.kind = "steering_smoothness", .faults = 4, .severity = 0.5F, .loss = 3}, Texts(1));
    EXPECT_EQ(record.weakness_type, "SteeringSmooth");
    EXPECT_EQ(record.impact_score, 6);
    EXPECT_EQ(record.recommendation, "Turn the wheel once, and hold it.");
}

}
}
