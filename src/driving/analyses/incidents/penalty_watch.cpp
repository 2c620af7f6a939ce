/*
 * Compares each frame's penalty fields with those of the frame before to notice a new penalty, and
 * picks the text and the seconds that tell of it.
 */
#include "driving/analyses/incidents/penalty_watch.h"

#include <utility>

namespace driving {

std::string penalty_key(telemetry::Penalty penalty, float seconds) {
    using enum telemetry::Penalty;
    switch (penalty) {
        case drive_through: return "incident.penalty_drive_through";
        case stop_and_go: return seconds > 0 ? "incident.penalty_stop_time" : "incident.penalty_stop";
        case best_lap: return "incident.best_lap_deleted";
        case disqualification: return "incident.disqualified";
        case none:
        case slow_down:
        case to_serve:
        case added_time: break;
    }
    return seconds > 0 ? "incident.penalty_time" : "incident.penalty_no_time";
}

float penalty_seconds(const telemetry::TelemetryData& frame) {
    return frame.penalties_add_up && frame.owes_penalty() ? 0 : frame.penalty_time_seconds;
}

std::optional<float> PenaltyWatch::step(const telemetry::TelemetryData& frame) {
    // Both fields are overwritten before any return, so an unchanged penalty is not news on the
    // next frame.
    const std::uint8_t before = std::exchange(type_, frame.penalty_type);
    const float added = frame.penalty_time_seconds - std::exchange(seconds_, frame.penalty_time_seconds);
    if (frame.penalties_add_up) {
        // Where penalties add up, a total going from 5 to 10 returns 5; a higher type without a
        // second more returns 0.
        if (added >= 1) return added;
        return type_ > before ? std::optional(0.0F) : std::nullopt;
    }
    return type_ != 0 && type_ != before ? std::optional(seconds_) : std::nullopt;
}

}
