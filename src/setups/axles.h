/*
 * Indices and words for the axles and wheels.
 */
#pragma once
#include "setups/clicks.h"

#include <string_view>

namespace setups {

template <class T>
using PerAxle = std::array<T, 2>;
inline constexpr std::size_t front_axle = 0, rear_axle = 1;
inline constexpr std::array both_axles{front_axle, rear_axle};
inline constexpr PerAxle<std::string_view> axle_words{"front", "rear"}, axle_titles{"Front", "Rear"};
inline constexpr PerWheel<std::string_view> wheel_labels{"FL", "FR", "RL", "RR"};

/* Wheels are ordered FL, FR, RL, RR, so axle 1, the rear, takes wheels 2 and 3. */
[[nodiscard]] constexpr float axle_mean(const PerWheel<float>& wheels, std::size_t axle) {
    return (wheels[2 * axle] + wheels[2 * axle + 1]) / 2;
}

}
