/*
 * Plays series of braking manoeuvres to the detector and checks whether it takes the gearbox for
 * an automatic. The sign is how evenly the revs repeat at each downshift, and each test picks a
 * function that sets their spread. What the game itself tells overrides that.
 */
#include "driving/readings/automatic_gears.h"

#include "telemetry/frame/telemetry_data.h"

#include <gtest/gtest.h>

#include <cmath>

namespace driving {
namespace {

// Brakes from the top gear down to second for so many corners; by `earlier` of the revs each time.
bool is_automatic_after(int corners, float (*earlier)(int corner, int gear),
                        telemetry::Told<bool> told = {}) {
    AutomaticGears gears;
    telemetry::TelemetryData frame{.car = "car", .shifts_itself = told};
    bool is_automatic = false;
    for (int corner = 0; corner < corners; ++corner)
        for (int gear = 6; gear >= 2; --gear) {
            // The last frame in a gear carries the revs that matter; the 1000 in neutral must not
            // be taken for them.
            frame.gear = gear;
            frame.rpms = 6500 * (1 - earlier(corner, gear));
            (void)gears.step(frame);
            frame.gear = 0;  // many games show neutral in between
            frame.rpms = 1000;
            is_automatic = gears.step(frame);
        }
    return is_automatic;
}

float never(int, int) { return 0; }
float within_a_frame(int corner, int gear) { return 0.01F * static_cast<float>((3 * corner + gear) % 3); }
// As regular as anybody was recorded
float by_hand(int corner, int gear) { return 0.015F * static_cast<float>((3 * corner + gear) % 5); }
// One corner out of twelve at 3900 instead of 6500 revs must not spoil the verdict.
float after_a_spin(int corner, int) { return corner == 9 ? 0.4F : 0; }

TEST(AutomaticGears, show_in_downshifts_at_the_same_revs) {
    EXPECT_FALSE(is_automatic_after(7, never));
    EXPECT_TRUE(is_automatic_after(8, never));
    EXPECT_TRUE(is_automatic_after(20, within_a_frame));
    EXPECT_TRUE(is_automatic_after(12, after_a_spin));
    EXPECT_FALSE(is_automatic_after(60, by_hand));
}

TEST(AutomaticGears, are_believed_where_the_game_tells) {
    EXPECT_FALSE(is_automatic_after(20, never, false));
    EXPECT_TRUE(is_automatic_after(1, by_hand, true));
}

}
}
