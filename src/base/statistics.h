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

// By how much `y` grows with `x`, along the straight line that fits all points best. They must not all have
// one x.
template <class Points, class X, class Y>
[[nodiscard]] double slope(const Points& points, X x, Y y) {
    const auto count = static_cast<double>(points.size());
    double mean_x = 0, mean_y = 0;
    for (const auto& point : points) {
        mean_x += x(point) / count;
        mean_y += y(point) / count;
    }
    double together = 0, apart = 0;
    for (const auto& point : points) {
        together += (x(point) - mean_x) * (y(point) - mean_y);
        apart += (x(point) - mean_x) * (x(point) - mean_x);
    }
    return together / apart;
}
