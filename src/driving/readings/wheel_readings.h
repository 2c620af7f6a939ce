#pragma once
#include "telemetry/frame/session.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>

namespace driving {

[[nodiscard]] constexpr float mean_of_wheels(const telemetry::Wheels& wheels) {
    return (wheels[0] + wheels[1] + wheels[2] + wheels[3]) / 4;
}

// Of a temperature, a pressure or wear. A wheel without one is left out, and the others are judged.
[[nodiscard]] inline bool is_reading(float figure) { return figure > 0 && std::isfinite(figure); }

// The wheel whose tyre has hardly any air left beside the others.
[[nodiscard]] inline std::optional<std::size_t> flat_tyre(const telemetry::Wheels& pressures) {
    const auto [least, most] = std::ranges::minmax_element(pressures);
    if (!(*least < *most / 2)) return std::nullopt;
    return static_cast<std::size_t>(least - pressures.begin());
}

}
