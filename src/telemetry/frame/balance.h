#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace telemetry {

// How far each wheel slides across its way, in the game's own scale. Not told where the game tells only the
// slip along the way, which shows the pedals.
inline Told<Wheels> slide_of(const TelemetryData& frame) {
    const auto size = [](float value) { return std::fabs(value); };
    const Wheels *all = frame.wheel_slip.if_told(), *along = frame.slip_ratio.if_told();
    if (all && !(along && std::ranges::equal(*all, *along, {}, size, size))) return *all;
    const Wheels* angle = frame.slip_angle.if_told();
    if (!angle) return {};
    Wheels slide{};
    std::ranges::transform(*angle, slide.begin(), size);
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

}
