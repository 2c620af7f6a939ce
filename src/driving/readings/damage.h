#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

#include <numeric>

namespace driving {

// How badly the car is hurt. From 10 on it cannot be compared with a whole one.
[[nodiscard]] inline float damage_score(const telemetry::TelemetryData& frame) {
    const float body =
        frame.car_damage_front + frame.car_damage_rear + frame.car_damage_left + frame.car_damage_right;
    const auto& suspension = frame.suspension_damage;
    return 0.284F * body + 30 * std::accumulate(suspension.begin(), suspension.end(), 0.0F);
}
inline constexpr float damaged_from = 10;

// What a part of the body adds to it. Some games tell the share of the part that is lost.
[[nodiscard]] inline float body_damage(float part, names::GameKind game) {
    using enum names::GameKind;
    const bool is_share = game == RaceRoom || game == LMU || game == F1 || game == AMS2;
    return 0.284F * (is_share ? 100 * part : part);
}

}
