#include "driving/readings/brake_key.h"

#include "telemetry/frame/telemetry_data.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace driving {
namespace {

struct Pedal {
    double down = 0, held = 0, up = 0;  // s: on its way down, there, and on its way up
    double depth = 1;
};

// With a frame every 33 ms, or a late one
bool is_key_after(int brakings, Pedal (*braking)(int)) {
    BrakeKey key;
    telemetry::TelemetryData frame;
    bool is_key = false;
    int frames = 0;
    for (int i = 0; i < brakings; ++i) {
        const Pedal pedal = braking(i);
        for (double at = -0.01 * (i % 3); at < 3;) {
            const double pressed = std::min(at / pedal.down, 1.0),
                         left = std::min((pedal.down + pedal.held + pedal.up - at) / pedal.up, 1.0);
            frame.brake = static_cast<float>(pedal.depth * std::max(std::min(pressed, left), 0.0));
            is_key = key.step(frame);
            const double passed = ++frames % 7 == 0 ? 0.05 : 0.033;
            at += passed;
            frame.timestamp += passed;
        }
    }
    return is_key;
}

TEST(BrakeKey, is_moved_at_one_rate_each_time) {
    const auto key = [](int braking) { return Pedal{0.25, 0.3 + 0.1 * (braking % 4), 0.125}; };
    EXPECT_FALSE(is_key_after(3, key));
    EXPECT_TRUE(is_key_after(20, key));
    EXPECT_TRUE(is_key_after(30, [](int braking) {
        return Pedal{0.001, 0.3 + 0.1 * (braking % 4), 0.001};
    })) << "or at once";
    EXPECT_TRUE(is_key_after(30, [](int braking) {
        return Pedal{0.08, 0.3 + 0.1 * (braking % 4), 0.06};
    })) << "or nearly";
}

TEST(BrakeKey, is_not_taken_for_a_foot) {
    EXPECT_FALSE(is_key_after(60, [](int braking) {
        return Pedal{0.12 + 0.02 * (braking % 3), 0.5, 0.8 + 0.1 * (braking % 5), 0.8 + 0.05 * (braking % 4)};
    }));
    EXPECT_FALSE(is_key_after(60, [](int braking) {
        return Pedal{0.1 + 0.01 * (braking % 4), 0.5, 0.12 + 0.02 * (braking % 4)};
    })) << "that stamps";
}

}
}
