#include "driving/readings/effort.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace driving;

namespace {

constexpr float length_m = 5000;

float best_speed(float distance) { return std::fmod(distance, 1000.0F) < 200 ? 100.0F : 220.0F; }

struct Drive {
    std::optional<coaching::ReferenceTrace> best;
    Effort effort;
    telemetry::TelemetryData frame;
    double now = 0;

    Drive() {
        std::vector<telemetry::TelemetryData> lap;
        for (frame.distance = 0; frame.distance < length_m; frame.distance += 5) {
            frame.speed = best_speed(frame.distance);
            lap.push_back(frame);
        }
        best = coaching::ReferenceTrace::build(lap, length_m, 1);
        frame.distance = 0;
    }

    // So much slower on the straights, and in the corners
    bool takes_it_easy(float on_straights, float in_corners, double seconds) {
        constexpr double tick_s = 0.1;
        bool easy = false;
        for (const double end = now + seconds; now < end; now += tick_s) {
            const float best_here = best_speed(frame.distance);
            frame.speed = best_here / (best_here < 150 ? in_corners : on_straights);
            frame.distance += frame.speed / 3.6F * static_cast<float>(tick_s);
            frame.distance = std::fmod(frame.distance, length_m);
            easy = effort.step(frame, &*best, now);
        }
        return easy;
    }
};

TEST(Effort, is_low_when_the_driver_is_slower_on_the_straights) {
    EXPECT_TRUE(Drive().takes_it_easy(1.08F, 1.08F, 60));
    EXPECT_FALSE(Drive().takes_it_easy(1.08F, 1.08F, 10))
        << "that early, one corner may have been the reason";
    EXPECT_FALSE(Drive().takes_it_easy(1.02F, 1.3F, 60)) << "a mistake in each corner";
    EXPECT_FALSE(Effort().step({}, nullptr, 0));
}

TEST(Effort, is_that_of_one_lap_whether_or_not_the_game_counts_it) {
    Drive drive;
    while (drive.frame.distance < length_m - 100) (void)drive.takes_it_easy(1.08F, 1.08F, 0.1);
    EXPECT_TRUE(drive.takes_it_easy(1.08F, 1.08F, 0.1));
    while (drive.frame.distance > 100) (void)drive.takes_it_easy(1, 1, 0.1);
    EXPECT_FALSE(drive.takes_it_easy(1, 1, 0.1));
}

}
