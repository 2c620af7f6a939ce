#pragma once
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

}
