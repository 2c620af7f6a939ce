#include "telemetry/shared/other_layout.h"

#include <cmath>

namespace telemetry {

std::optional<float> length_of_other_layout(const TelemetryData& frame, float told_m) {
    constexpr float as_measured = 0.05F;  // so far off are two lengths of one layout
    const auto usual_m = names::resolve_track_alias(frame.track, frame.track_layout).known_length();
    const bool is_other = usual_m && told_m > 0 && std::fabs(told_m - *usual_m) > as_measured * *usual_m;
    return is_other ? std::optional(told_m) : std::nullopt;
}

}
