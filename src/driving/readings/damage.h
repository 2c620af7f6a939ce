#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <string_view>

namespace driving {

// Every score is in the seconds that a repair takes in Assetto Corsa Competizione.
[[nodiscard]] inline float suspension_damage(const telemetry::TelemetryData& frame) {
    return 30 * std::accumulate(frame.suspension_damage.begin(), frame.suspension_damage.end(), 0.0F);
}
[[nodiscard]] inline float repair_seconds(const telemetry::TelemetryData& frame) {
    const float body =
        frame.car_damage_front + frame.car_damage_rear + frame.car_damage_left + frame.car_damage_right;
    return 0.284F * body + suspension_damage(frame);
}

// Of a part of the body, in per cent
[[nodiscard]] inline float body_part(float part, const telemetry::TelemetryData& frame) {
    return 100 * part / frame.lost_part;
}
// What it adds to the score.
[[nodiscard]] inline float body_damage(float part, const telemetry::TelemetryData& frame) {
    return 0.284F * body_part(part, frame);
}

// How badly a car of any game is hurt. Shares are not added up: one lost wing may show in several parts.
[[nodiscard]] inline float damage_score(const telemetry::TelemetryData& frame) {
    const float worst = std::max(
        {frame.car_damage_front, frame.car_damage_rear, frame.car_damage_left, frame.car_damage_right});
    return std::fmax(repair_seconds(frame), body_damage(worst, frame));
}
// Of the wings or the suspension: 0 is no matter, 2 is severe
[[nodiscard]] inline int severity(float damage) { return damage > 15 ? 2 : damage > 5 ? 1 : 0; }
// The text that tells of it. `part`: "aero" or "susp"
[[nodiscard]] inline std::string damage_key(std::string_view part, float damage) {
    return fmt::format("incident.{}_{}", part, severity(damage) == 2 ? "severe" : "moderate");
}
inline constexpr float damaged_from = 10;  // it cannot be compared with a whole car any more

}
