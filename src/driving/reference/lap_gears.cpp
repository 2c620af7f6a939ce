#include "driving/reference/lap_gears.h"

#include <algorithm>
#include <cmath>

namespace driving {

LapGears::LapGears(std::span<const telemetry::TelemetryData> lap) {
    for (const telemetry::TelemetryData& frame : lap)
        if (frame.gear > 0 && std::isfinite(frame.distance + frame.speed))
            points_.push_back({frame.distance, frame.speed, frame.gear});
    std::ranges::stable_sort(points_, {}, &Point::distance);
}

std::optional<LapGears::Point> LapGears::apex_of(const names::CornerDefinition& corner) const {
    const auto from =
        std::ranges::lower_bound(points_, static_cast<float>(corner.distance_entry), {}, &Point::distance);
    const auto to = std::ranges::upper_bound(from, points_.end(), static_cast<float>(corner.distance_exit),
                                             {}, &Point::distance);
    if (from == to) return std::nullopt;
    return *std::ranges::min_element(from, to, {}, &Point::speed);
}

}
