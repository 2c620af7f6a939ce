#pragma once
#include "driving/reference/references.h"
#include "driving/tick/tick.h"

#include <cmath>
#include <optional>

namespace driving {

// Metres by which the car is inside the line of the best lap; negative: wide of it. None where that line runs
// straight, or is not known.
[[nodiscard]] inline std::optional<float> inside_of_line(const Tick& tick) {
    if (!tick.racing_line_offset || !tick.references.trace) return std::nullopt;
    const float bend = tick.references.trace->signed_curvature_at(tick.frame.distance).value_or(0);
    if (std::fabs(bend) < 0.002F) return std::nullopt;
    return bend > 0 ? *tick.racing_line_offset : -*tick.racing_line_offset;
}

}
