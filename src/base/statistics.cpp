#include "base/statistics.h"

#include <algorithm>
#include <cmath>

std::optional<double> median(std::vector<double> values) {
    if (values.empty()) return std::nullopt;
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, middle);
    if (values.size() % 2 == 1) return *middle;
    return (*std::max_element(values.begin(), middle) + *middle) / 2;
}

std::optional<RobustSpread> robust_spread(std::vector<double> values) {
    std::erase_if(values, [](double value) { return !std::isfinite(value) || value <= 0; });
    const auto middle = median(values);
    if (!middle) return std::nullopt;
    for (double& value : values) value = std::abs(value - *middle);
    return RobustSpread{.median = *middle, .spread = 1.4826 * *median(values), .count = values.size()};
}
