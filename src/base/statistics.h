#pragma once
#include <cstddef>
#include <optional>
#include <vector>

// The middle value, or the mean of the two middle ones. None of no values.
[[nodiscard]] std::optional<double> median(std::vector<double> values);

// What is typical of times that hold a few outliers: their median, and the median distance from it, scaled so
// that it equals the standard deviation of normally distributed values. Only finite values above 0 count.
struct RobustSpread {
    double median = 0;
    double spread = 0;
    std::size_t count = 0;
};
[[nodiscard]] std::optional<RobustSpread> robust_spread(std::vector<double> values);
