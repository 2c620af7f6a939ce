/*
 * Feeds hand-made telemetry frames to a sector timer, a chassis statistic and a wear tracker, and
 * checks what they return or log. The sector and chassis tests keep one frame and change it
 * between calls, so a field that a step leaves alone carries over. The objects under test remember
 * earlier frames, which makes the order of the steps part of each test.
 */
#include "base/log.h"
#include "driving/laps/chassis_figures.h"
#include "driving/laps/sector_clock.h"
#include "driving/laps/stint_tracker.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace driving;

namespace {

TEST(SectorClock, times_the_last_sector_although_it_came_in_the_middle_of_the_lap) {
    const LogCapture log;
    SectorClock clock;
    telemetry::TelemetryData frame{.speed = 200};
    // Steps twice with the same lap time: the old sector's last frame must end nothing, and the
    // first frame of the new sector ends it.
    const auto enter = [&](std::int32_t sector, std::int32_t before_ms) {
        frame.current_lap_time_ms = before_ms;
        EXPECT_FALSE(clock.step(frame));
        frame.sector_index = sector;
        return clock.step(frame);
    };
    frame.sector_index = 1;
    frame.last_sector_time = 31'000;  // the first one's, all along
    EXPECT_EQ(enter(2, 62'000)->time_ms, 0) << "nobody saw it begin";
    EXPECT_EQ(enter(0, 92'500)->time_ms, 30'500);
}

TEST(SectorClock, times_the_last_sector_when_the_lap_s_clock_began_anew_before_it_ended) {
    SectorClock clock;
    telemetry::TelemetryData frame{.speed = 200};
    struct Row {
        std::int32_t sector, lap_time, last_lap;
        std::optional<std::int32_t> ended;
    };
    // A sector ends at the lap time of the last frame seen in it: 60,900 - 30,000 = 30,900. Near
    // the end the lap time is back at 12 while the sector is still 2, so the last sector is taken
    // from the finished lap: 91,199 - 60,900 = 30,299.
    for (const Row& row : {Row{0, 30'000, 90'000, {}}, Row{1, 30'033, 90'000, 30'000},
                           Row{1, 60'900, 90'000, {}}, Row{2, 60'933, 90'000, 30'900},
                           Row{2, 91'100, 90'000, {}}, Row{2, 12, 91'199, {}}, Row{0, 45, 91'199, 30'299}}) {
        frame.sector_index = row.sector;
        frame.current_lap_time_ms = row.lap_time;
        frame.last_lap_time_ms = row.last_lap;
        const auto end = clock.step(frame);
        EXPECT_EQ(end ? std::optional(end->time_ms) : std::nullopt, row.ended) << row.lap_time;
    }
}

// F1 tells the first two alone.
TEST(SectorClock, takes_no_other_sector_for_the_last_one_behind_a_flashback_over_the_line) {
    const LogCapture log;
    SectorClock clock;
    telemetry::TelemetryData frame{.speed = 200};
    frame.times_sectors = true;
    const auto drive = [&](std::int32_t sector, std::int32_t told, std::int32_t lap_time) {
        frame.sector_index = sector;
        frame.last_sector_time = told;
        frame.current_lap_time_ms = lap_time;
        const auto end = clock.step(frame);
        return end ? end->time_ms : -1;
    };
    drive(2, 29'000, 80'000);
    EXPECT_EQ(drive(0, 0, 10), 0) << "nobody saw it begin";
    drive(0, 0, 32'000);
    EXPECT_EQ(drive(1, 32'000, 32'010), 32'000);
    drive(1, 32'000, 61'000);
    EXPECT_EQ(drive(2, 29'000, 61'010), 29'000);
    drive(2, 29'000, 95'000);
    EXPECT_EQ(drive(0, 0, 10), 34'000);
    // The last sector is what the two told ones leave of the lap: 95,000 - 32,000 - 29,000 =
    // 34,000. Both must be known again after going back, so that the second try gives 94,800 -
    // 61,000 = 33,800.
    clock.go_back(true);
    drive(2, 29'000, 90'000);
    drive(2, 29'000, 94'800);
    EXPECT_EQ(drive(0, 0, 10), 33'800);
}

TEST(ChassisFigures, tell_how_low_and_how_hard_a_lap_was_driven) {
    const LogCapture log;
    ChassisFigures chassis;
    telemetry::TelemetryData frame{.speed = 200, .g_lat = 1.5F};
    frame.wheel_load = {4000, 4000, 2000, 2000};
    // The height of zero is counted apart and kept out of the minimum, but its forces stay in the
    // mean: (1.3 + 0.9625 + 0 + 1.1) / 4 = 0.841, as shares of the load of 4000.
    for (const float height : {52.0F, 38.5F, 0.0F, 44.0F}) {
        frame.ride_height = std::array{height, 60.0F};
        frame.tyre_lateral_force = {height * 100, -height * 100, 1000, 1000};
        chassis.add(frame);
    }
    // Were this frame counted, the minimum would be 10 mm and the ticks 5.
    frame.is_in_pit = true;
    frame.ride_height = std::array{10.0F, 10.0F};
    chassis.add(frame);
    chassis.tell();
    EXPECT_TRUE(log.has("CVX-5867 lap min ride height front=38.5mm rear=60.0mm zero_ticks=1 ticks=4"));
    EXPECT_TRUE(log.has("mean=[0.841, 0.841, 0.500, 0.500] peak=[1.300, 1.300, 0.500, 0.500] samples=4"));
}

TEST(StintTracker, compares_the_wear_of_a_pair_over_a_stint) {
    StintTracker stint;
    telemetry::Told<telemetry::Wheels> wear;
    for (std::uint32_t lap = 1; lap <= 5; ++lap) {
        const auto laps = static_cast<float>(lap);
        wear = telemetry::Wheels{5 * laps, 2 * laps, 100 - 10 * laps, 0};
        stint.update(7, lap, wear);
        // A second update on the same lap must not count as another lap.
        stint.update(7, lap, wear);
        EXPECT_EQ(stint.laps(), lap - 1);
        EXPECT_EQ(stint.pair_asymmetry(0, 1) > 0, lap == 5);
    }
    // Wheel 0 wears by 3 more than wheel 1 on each lap, so 9 is the work of three laps, not the 25
    // - 10 = 15 between the last readings.
    EXPECT_EQ(stint.pair_asymmetry(0, 1), 9);
    EXPECT_EQ(stint.pair_asymmetry(1, 0), -9);
    EXPECT_EQ(stint.pair_asymmetry(2, 3), 0) << "wear does not fall within a stint";
    stint.update(8, 7, wear);
    EXPECT_EQ(stint.laps(), 0) << "another stint";
}

}
