#include "telemetry/shared/brake_life.h"

#include <algorithm>
#include <cmath>

namespace telemetry {

Told<Wheels> percent_left(Wheels brakes, float as_new) {
    const bool is_told = std::ranges::any_of(brakes, [](float left) { return left > 0; })
                         && std::ranges::all_of(brakes, [](float left) { return std::isfinite(left); });
    if (!is_told) return {};
    for (float& left : brakes) left = std::clamp(left / as_new * 100, 0.0F, 100.0F);
    return brakes;
}

}
