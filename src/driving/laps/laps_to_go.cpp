#include "driving/laps/laps_to_go.h"

#include <algorithm>
#include <cmath>

namespace driving {

float lap_fraction(const telemetry::TelemetryData& frame, std::optional<float> pace) {
    if (frame.normalized_position >= 0.0F && frame.normalized_position <= 1.0F)
        return *frame.normalized_position;
    const float seconds = static_cast<float>(std::max(frame.current_lap_time_ms, 0)) / 1000;
    return pace ? std::min(seconds / *pace, 1.0F) : 0;
}

std::optional<float> laps_to_go(const telemetry::TelemetryData& frame, std::optional<float> pace) {
    const telemetry::SessionContext& session = frame.session;
    if (!session.counts_laps()) return std::nullopt;
    if (frame.finish_status != 0) return 0;
    const float driven = lap_fraction(frame, pace);
    std::optional<float> by_laps, by_time;
    if (const auto laps = session.laps_remaining(frame.lap_number - 1))
        by_laps = static_cast<float>(*laps) - driven;
    const float seconds = session.time_remaining_ms.value_or(NAN) / 1000;
    if (seconds <= 0)
        by_time = 1 - driven;
    else if (pace && std::isfinite(seconds))
        by_time = std::ceil(driven + seconds / *pace) - driven;
    if (!by_laps || !by_time) return by_laps ? by_laps : by_time;
    return std::min(*by_laps, *by_time);
}

}
