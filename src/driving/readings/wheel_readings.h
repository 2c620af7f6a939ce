#pragma once
#include "telemetry/frame/session.h"

#include <cmath>

namespace driving {

[[nodiscard]] constexpr float mean_of_wheels(const telemetry::Wheels& wheels) {
    return (wheels[0] + wheels[1] + wheels[2] + wheels[3]) / 4;
}

// Of a temperature, a pressure or wear. A wheel without one is left out, and the others are judged.
[[nodiscard]] inline bool is_reading(float figure) { return figure > 0 && std::isfinite(figure); }

}
