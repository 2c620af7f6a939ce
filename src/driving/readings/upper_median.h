#pragma once
#include <algorithm>
#include <optional>
#include <vector>

namespace driving {

// The middle value, the upper one of two: always one that was measured. None of no values.
[[nodiscard]] inline std::optional<float> upper_median(std::vector<float> values) {
    if (values.empty()) return std::nullopt;
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

}
