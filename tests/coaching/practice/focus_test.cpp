/*
 * Checks that a window keeps its reference when a lap 1.5 s later betters one stretch, and marks
 * it censored once lap 1's own points shift.
 */
#include "coaching/practice/focus.h"

#include <gtest/gtest.h>

namespace coaching {
namespace {

TEST(SegmentWindow, a_best_copy_from_a_lap_that_was_slower_before_the_corner_has_not_moved) {
    SegmentWindow window{.reference_lap_id = 1, .reference_points = {20, 22, 24, 26}};
    window.merge_hit(2, {21.5, 23.5, 25.45, 27.55});
    EXPECT_TRUE(window.reference_changed);
    EXPECT_FALSE(window.reference_censored);
    window.merge_hit(1, {20, 22, 24.2, 26});
    EXPECT_TRUE(window.reference_censored);
}

}
}
