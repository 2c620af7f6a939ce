/*
 * Leads a trail forwards, back and forwards again over one stretch, and checks that a place is
 * dated by its latest pass.
 */
#include "driving/standings/trail.h"

#include <gtest/gtest.h>

namespace {

TEST(Trail, knows_the_last_pass_of_a_car_that_has_rolled_back) {
    driving::Trail trail;
    for (double time = 0; time < 25; time += 0.033) {
        // 0.38 is passed at 8 s, rolling back at 12 s and last at 18 s. The car turns round at
        // 0.35, so 0.33 keeps its one pass at 3 s.
        const double place = time < 10   ? 0.3 + time * 0.01
                             : time < 15 ? 0.4 - (time - 10) * 0.01
                                         : 0.35 + (time - 15) * 0.01;
        trail.follow(static_cast<float>(place), time);
    }
    EXPECT_NEAR(trail.when_at(0.38F).value(), 18, 0.1) << "and not 8, when it came by first";
    EXPECT_NEAR(trail.when_at(0.33F).value(), 3, 0.1);
    EXPECT_EQ(trail.when_at(0.29F), std::nullopt);
}

}
