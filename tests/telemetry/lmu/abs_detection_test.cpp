/*
 * Checks that ABS is recognised from wheel slip, and that the garage is asked whether the car has
 * it. The fixture's brake() plays one braking to the detector, tick by tick on a manual clock, and
 * hands it a lookup that counts its calls. The detector and the clock live through a whole test,
 * so what the garage said carries over from one braking to the next.
 */
#include "telemetry/lmu/abs_detection.h"

#include "base/log.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::lmu;
using namespace std::chrono_literals;

namespace {

// A braking of 0.8 s, seen every 33 ms, in which one wheel slips again and again.
struct LmuAbs : testing::Test {
    LogCapture log;
    ManualClock clock;
    AbsDetection abs;
    std::string setting = "Available";
    int looked_up = 0;

    bool brake(float pedal, float deepest_slip, int slips, float speed = 150, float pedal_moves = 0) {
        // Slips of the braking before would otherwise add to this one.
        abs.clear_window();
        bool acts = false;
        for (int tick = 0; tick < 25; ++tick) {
            clock.advance(33ms);
            TelemetryData frame;
            frame.car = "Blue 7";
            frame.speed = speed;
            frame.brake = pedal + (tick > 12 ? pedal_moves : 0);
            // Each slip is four ticks of sliding and four of grip. With three slips, ticks 0-3,
            // 8-11 and 16-19 slide, and the rest grip at -0.02.
            const bool slides = tick % 8 < 4 && tick / 8 < slips;
            frame.slip_ratio = telemetry::Wheels{0, slides ? deepest_slip : -0.02F, 0, 0};
            acts = abs.step(
                frame,
                [&](const std::string&) {
                    ++looked_up;
                    return std::make_shared<const GarageValues>(
                        GarageValues{{"VM_ANTILOCK_BRAKES", {.text = setting}}});
                },
                clock.now());
        }
        return acts;
    }
};

TEST_F(LmuAbs, is_a_wheel_that_slips_and_grips_under_a_steady_pedal) {
    EXPECT_TRUE(brake(0.8F, -0.15F, 3));
    EXPECT_TRUE(log.has("[LMU] ABS for Blue 7: fitted, detecting from wheel slip"));
    EXPECT_TRUE(log.has("[LMU] ABS modulating on FR (pedal 0.80, slip"));
    // This and the next four brakings each depart from the first in one respect that rules ABS
    // out.
    EXPECT_FALSE(brake(0.8F, -0.15F, 2));
    EXPECT_FALSE(brake(0.8F, -0.65F, 3)) << "locked";
    EXPECT_FALSE(brake(0.8F, -0.15F, 3, 39)) << "slow";
    EXPECT_FALSE(brake(0.4F, -0.15F, 3)) << "light";
    EXPECT_FALSE(brake(0.6F, -0.15F, 3, 150, 0.2F)) << "the driver's own foot";
    EXPECT_EQ(looked_up, 1);
}

TEST_F(LmuAbs, is_looked_up_once_a_second_until_the_garage_knows) {
    setting = "?";
    for (int i = 0; i < 4; ++i) EXPECT_FALSE(brake(0.8F, -0.15F, 3));  // 3.3 s
    // 100 ticks of 33 ms take 3.3 s, which leaves room for a first lookup and three more a second
    // apart. The definite "N/A" then needs a single one, the fifth.
    EXPECT_EQ(looked_up, 4);
    setting = "N/A";
    for (int i = 0; i < 4; ++i) EXPECT_FALSE(brake(0.8F, -0.15F, 3));
    EXPECT_EQ(looked_up, 5);
    EXPECT_TRUE(log.has("[LMU] ABS for Blue 7: none"));
}

}
