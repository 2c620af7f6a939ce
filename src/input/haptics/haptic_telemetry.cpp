/*
 * Copies out of a telemetry frame the values that the haptic effects use, and makes the
 * floating-point ones finite on the way. NaN and infinity become 0, so they count as no signal
 * rather than as a very strong one.
 */
#include "input/haptics/haptic_telemetry.h"

#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cmath>

namespace input {
namespace {

// And small enough for the effects' sums and products to stay finite.
float finite(float value) { return std::isfinite(value) ? std::clamp(value, -1e9F, 1e9F) : 0; }

std::array<float, 4> finite(const telemetry::Wheels& wheels) {
    return {finite(wheels[0]), finite(wheels[1]), finite(wheels[2]), finite(wheels[3])};
}

}

HapticTelemetry haptic_telemetry(const telemetry::TelemetryData& frame) {
    // The pointer is null when the frame tells no slip. The zeros used then keep wheel lock quiet,
    // and wheel spin too unless traction control is active.
    const telemetry::Wheels* slip = frame.slip_ratio.if_told();
    return {.slip_ratio = slip ? finite(*slip) : telemetry::Wheels{},
            .suspension_travel = finite(frame.suspension_travel),
            .last_impact_time = std::isfinite(frame.last_impact_time) ? frame.last_impact_time : 0,
            .rpms = finite(frame.rpms),
            .max_rpms = finite(frame.max_rpms),
            .gear = frame.gear,
            .brake = finite(frame.brake),
            .throttle = finite(frame.throttle),
            .speed = finite(frame.speed),
            .g_lat = finite(frame.g_lat),
            .g_lon = finite(frame.g_lon),
            .last_impact_magnitude = finite(frame.last_impact_magnitude),
            .tc_active = frame.tc_works().is(true),
            .abs_active = frame.abs_works().is(true)};
}

}
