#include "driving/analyses/incidents/penalty_watch.h"

#include <utility>

namespace driving {

std::optional<float> PenaltyWatch::step(const telemetry::TelemetryData& frame, names::GameKind game) {
    using enum names::GameKind;
    const std::uint8_t before = std::exchange(type_, frame.penalty_type);
    const float added = frame.penalty_time_seconds - std::exchange(seconds_, frame.penalty_time_seconds);
    // These count penalties and add their seconds up; the others tell one at a time.
    if (game == RaceRoom || game == LMU || game == F1) {
        if (added >= 1) return added;
        return type_ > before ? std::optional(0.0F) : std::nullopt;
    }
    return type_ != 0 && type_ != before ? std::optional(seconds_) : std::nullopt;
}

}
