#include "simulator/drive.h"

#include "base/record/json.h"
#include "simulator/circuit.h"
#include "simulator/frames.h"
#include "simulator/speed_profile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace simulator;

namespace {

TEST(StandInDrive, goes_round_spa) {
    const auto& points = spa().points;
    EXPECT_LT(std::hypot(points.back().x - points.front().x, points.back().z - points.front().z), 0.1);
    const SpeedProfile& lap = speed_profiles().flying;
    EXPECT_NEAR(lap.duration(), 139.9, 0.05);
    EXPECT_NEAR(lap.time_at(7004.0 / 3), 43.5, 0.05);
    EXPECT_NEAR(lap.time_at(7004.0 * 2 / 3), 43.5 + 52.4, 0.05);
    EXPECT_NEAR(std::ranges::min(lap.speed) * 3.6, 62, 0.1);
}

TEST(StandInDrive, what_happens_is_what_its_moments_show) {
    const Drive drive({.kind = Kind::race, .cars = 12, .laps = 4, .seed = 3});
    int laps = 0, passes = 0, stops = 0;
    for (const Happening& happening : drive.happenings()) {
        if (!happening.car) continue;
        const Moment after = drive.at(happening.at + 0.01);
        const CarState& car = after.cars[static_cast<std::size_t>(*happening.car)];
        if (happening.what == Happening::What::lap) {
            ++laps;
            EXPECT_EQ(car.completed_laps, happening.lap);
            EXPECT_EQ(std::lround(*car.last_lap * 1000), happening.time_ms);
        }
        if (happening.what == Happening::What::pass) {
            ++passes;
            EXPECT_LT(car.position, after.cars[static_cast<std::size_t>(*happening.passed_car)].position);
        }
        if (happening.what == Happening::What::pit_stop) {
            ++stops;
            EXPECT_EQ(car.place, Place::box);
            EXPECT_EQ(car.speed, 0);
        }
    }
    EXPECT_EQ(laps, 48);
    EXPECT_EQ(stops, 3);
    EXPECT_GT(passes, 5);
}

TEST(StandInDrive, no_car_jumps) {
    const Drive drive({.cars = 5, .laps = 3});
    Moment before = drive.at(0);
    for (double time = 0.1; time < drive.end(); time += 0.1) {
        const Moment now = drive.at(time);
        for (std::size_t car = 0; car < now.cars.size(); ++car) {
            const auto &a = before.cars[car].coordinates, &b = now.cars[car].coordinates;
            ASSERT_LT(std::hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]), 7.6)
                << "car " << car << " at " << time;
        }
        before = now;
    }
}

TEST(StandInDrive, is_the_same_for_the_same_seed) {
    const auto story = [](std::uint32_t seed) {
        const Drive drive({.laps = 3, .seed = seed});
        std::string lines;
        for (const Happening& happening : drive.happenings()) lines += to_json(happening);
        return lines;
    };
    EXPECT_EQ(story(7), story(7));
    EXPECT_NE(story(7), story(8));
}

TEST(StandInDrive, gives_a_lap_as_frames) {
    const auto lap = lap_as_frames(Drive({.cars = 5, .laps = 2}), 2);
    EXPECT_NEAR(static_cast<double>(lap.size()) * 0.033, 140.9, 1);
    EXPECT_LT(lap.front().distance, 3);
    EXPECT_GT(lap.back().distance, 7000);
    EXPECT_TRUE(std::ranges::all_of(lap, [](const auto& frame) { return frame.lap_number == 2; }));
}

}
