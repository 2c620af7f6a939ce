/*
 * Checks the median, and the spread built on it, for empty, odd, even and polluted lists.
 */
#include "base/statistics.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

TEST(Statistics, outliers_and_impossible_times_do_not_move_the_middle) {
    EXPECT_EQ(median({}), std::nullopt);
    EXPECT_EQ(median({3, 1, 2}), 2.0);
    EXPECT_EQ(median({4, 1, 3, 2}), 2.5);

    // 0 and NaN are dropped. Of 100, 101, 102, 103, 250 the median is 102; the distances from it
    // are 2, 1, 0, 1, 148, and their median 1 times 1.4826 is the spread.
    const auto spread =
        robust_spread({100, 101, 0, 102, std::numeric_limits<double>::quiet_NaN(), 250, 103}).value();
    EXPECT_EQ(spread.median, 102);
    EXPECT_DOUBLE_EQ(spread.spread, 1.4826);
    EXPECT_EQ(spread.count, 5);
    EXPECT_FALSE(robust_spread({0, -1}));
}

}
