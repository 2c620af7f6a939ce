/*
 * Checks that the C++ rule for a slow start and its SQL condition agree at both limits: 0 is
 * unknown, 0.1 to 49.9 is slow and 50 is at speed.
 */
#include "database/driving/lap_rules.h"

#include "database/store.h"
#include "telemetry/story/drive_events.h"

using telemetry::DrivenLap;

namespace {

TEST_F(StoreTest, a_lap_begins_slowly_below_50_km_h_in_the_program_and_in_the_store) {
    enum class Start : std::uint8_t { unknown, slow, at_speed };
    for (const auto& [speed, start] : {std::pair(0.0, Start::unknown), std::pair(0.1, Start::slow),
                                       std::pair(49.9, Start::slow), std::pair(50.0, Start::at_speed)}) {
        const DrivenLap lap{.start_speed = speed};
        EXPECT_EQ(lap.began_slowly(), start == Start::slow) << speed;
        EXPECT_EQ(lap.began_at_speed(), start == Start::at_speed) << speed;
        // The subquery provides start_speed under the alias l, so the condition can be evaluated
        // without a stored lap.
        EXPECT_EQ(db.row<bool>({"SELECT", database::began_slowly, "FROM (SELECT ?1 AS start_speed) l"}, speed)
                      .value(),
                  lap.began_slowly())
            << speed;
    }
}

}
