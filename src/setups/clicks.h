#pragma once
#include "base/numbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

namespace setups {

template <class T>
using PerWheel = std::array<T, 4>;  // front left, front right, rear left, rear right
using Clicks = PerWheel<std::int32_t>;

// Halves go away from zero. Stored values and foreign files may hold anything, so nothing here overflows.
[[nodiscard]] inline std::int32_t rounded(float value) { return saturated<std::int32_t>(std::round(value)); }

[[nodiscard]] constexpr std::int32_t saturating_sum(std::int64_t a, std::int64_t b) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(a + b, INT32_MIN, INT32_MAX));
}
[[nodiscard]] constexpr std::int32_t saturating_difference(std::int64_t a, std::int64_t b) {
    return saturating_sum(a, -b);
}

template <class T>
[[nodiscard]] constexpr PerWheel<T> by_axle(T front, T rear) {
    return {front, front, rear, rear};
}

}
