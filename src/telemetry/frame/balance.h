#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace telemetry {

// How far each wheel slides across its way, in the game's own scale. Not told where the game tells only the
// slip along the way, which shows the pedals.
inline Told<Wheels> slide_of(const TelemetryData& frame) {
    if (frame.wheel_slip.is_told() && !frame.slips_along_only) return frame.wheel_slip;
    const Wheels* angle = frame.slip_angle.if_told();
    if (!angle) return {};
    Wheels slide{};
    std::ranges::transform(*angle, slide.begin(), [](float radians) { return std::fabs(radians); });
    return slide;
}

// By how much the rear wheels slide more than the front ones: below 0 the car understeers.
inline std::optional<float> slide_balance(const TelemetryData& frame) {
    const Told<Wheels> slide = slide_of(frame);
    const Wheels* told = slide.if_told();
    if (!told) return std::nullopt;
    const auto [fl, fr, rl, rr] = *told;
    return (std::fabs(rl) + std::fabs(rr) - std::fabs(fl) - std::fabs(fr)) / 2;
}

// Of what presses the suspension. None in the air, and where travel does not tell how much weight an axle
// bears.
inline std::optional<float> front_share_of_load(const TelemetryData& frame) {
    if (frame.travels_from_rest) return std::nullopt;
    Wheels pressed = frame.suspension_travel;
    for (float& travel : pressed) travel = std::max(travel, 0.0F);
    const float front = pressed[0] + pressed[1], all = front + pressed[2] + pressed[3];
    return all > 0.001F && std::isfinite(all) ? std::optional(front / all) : std::nullopt;
}

}
