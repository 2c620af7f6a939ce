#include "driving/analyses/incidents/penalty_watch.h"

#include <utility>

namespace driving {

std::optional<float> PenaltyWatch::step(const telemetry::TelemetryData& frame) {
    const std::uint8_t before = std::exchange(type_, frame.penalty_type);
    const float added = frame.penalty_time_seconds - std::exchange(seconds_, frame.penalty_time_seconds);
    if (frame.penalties_add_up) {
        if (added >= 1) return added;
        return type_ > before ? std::optional(0.0F) : std::nullopt;
    }
    return type_ != 0 && type_ != before ? std::optional(seconds_) : std::nullopt;
}

}
