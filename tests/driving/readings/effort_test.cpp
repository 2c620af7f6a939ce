#include "driving/readings/effort.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace driving;

namespace {

constexpr float length_m = 5000;

float best_speed(float distance) { return std::fmod(distance, 1000.0F) < 200 ? 100.0F : 220.0F; }

// On a lap that is driven from its beginning: so much slower on the straights, and in the corners.
bool takes_it_easy(float on_straights, float in_corners, double seconds) {
    std::vector<telemetry::TelemetryData> lap;
    telemetry::TelemetryData frame;
    for (frame.distance = 0; frame.distance < length_m; frame.distance += 5) {
        frame.speed = best_speed(frame.distance);
        lap.push_back(frame);
    }
    const auto best = coaching::ReferenceTrace::build(lap, length_m, 1);
    constexpr double tick_s = 0.1;
    Effort effort;
    bool easy = false;
    frame.distance = 0;
    for (double now = 0; now < seconds; now += tick_s) {
        const float best_here = best_speed(frame.distance);
        frame.speed = best_here / (best_here < 150 ? in_corners : on_straights);
        frame.distance += frame.speed / 3.6F * static_cast<float>(tick_s);
        easy = effort.step(frame, &*best, now);
    }
    return easy;
}

TEST(Effort, is_low_when_the_driver_is_slower_on_the_straights) {
    EXPECT_TRUE(takes_it_easy(1.08F, 1.08F, 60));
    EXPECT_FALSE(takes_it_easy(1.08F, 1.08F, 10)) << "that early, one corner may have been the reason";
    EXPECT_FALSE(takes_it_easy(1.02F, 1.3F, 60)) << "a mistake in each corner";
    EXPECT_FALSE(Effort().step({}, nullptr, 0));
}

}
