/*
 * Compares suspension travel and ride height with slowly following resting values, and names the
 * first sign of a kerb that it finds. The resting values come from settle, which has to be kept
 * away from frames on a kerb, or the kerb itself would become the norm. Until it has been called,
 * only vibration can give a sign.
 */
#include "driving/analyses/kerbs/kerb_sensor.h"

#include <algorithm>
#include <cmath>

namespace driving {

using telemetry::TelemetryData;
using telemetry::Wheels;

namespace {

// Smaller readings are taken as missing, so a figure that appears or vanishes is no jump.
constexpr float least_reading = 0.0001F;

float largest(const Wheels& travel) {
    return std::fabs(std::ranges::max(travel, {}, [](float wheel) { return std::fabs(wheel); }));
}

// Figures below 1 are taken for metres.
float millimetres(float count, float largest_figure) { return largest_figure >= 1 ? count : count / 1000; }

// Equal travel at wheels 0 and 1, or at 0 and 2, cancels out, and so does a lift of all four. What
// remains is twist: 10 at wheel 0 alone gives 10.
float warp(const Wheels& travel) { return travel[0] - travel[1] - travel[2] + travel[3]; }

// The limit is 5 mm in the unit of the readings: from 0.030 to 0.036 is a jump of 0.006 against
// 0.005.
bool has_jumped(float height, float resting) {
    const auto [least, most] = std::minmax({std::fabs(height), std::fabs(resting)});
    return least >= least_reading && std::fabs(height - resting) > millimetres(5, most);
}

template <std::size_t n>
void approach(std::optional<std::array<float, n>>& resting, const std::array<float, n>& now, float share) {
    // One figure that is not finite would stay in the average for good, so such a frame is left
    // out as a whole.
    if (!std::ranges::all_of(now, [](float figure) { return std::isfinite(figure); })) return;
    if (!resting) resting = now;
    for (std::size_t i = 0; i < n; ++i) (*resting)[i] += (now[i] - (*resting)[i]) * share;
}

}

std::optional<KerbSensor::Sign> KerbSensor::feel(const TelemetryData& frame) const {
    if (frame.kerb_vibration > 0.02F) return Sign::vibration;
    if (is_warped(frame.suspension_travel)) return Sign::warp;
    const auto* height = frame.ride_height.if_told();
    if (height && height_
        && (has_jumped((*height)[0], (*height_)[0]) || has_jumped((*height)[1], (*height_)[1])))
        return Sign::ride_height;
    return std::nullopt;
}

// travel_ must be set. The larger of both readings picks the unit, so that one small frame does
// not change it.
float KerbSensor::warp_limit(const Wheels& travel) const {
    return millimetres(8, std::max(largest(travel), largest(*travel_)));
}

bool KerbSensor::is_warped(const Wheels& travel) const {
    return travel_ && largest(travel) >= least_reading && largest(*travel_) >= least_reading
           && std::fabs(warp(travel) - warp(*travel_)) > warp_limit(travel);
}

std::optional<std::size_t> KerbSensor::wheel_on_kerb(const TelemetryData& frame) const {
    if (!travel_) return std::nullopt;
    const auto pushed = [&](std::size_t i) { return std::fabs(frame.suspension_travel[i] - (*travel_)[i]); };
    // On a tie the first in this list wins, so wheel 3 goes before wheel 0.
    const auto wheel = std::ranges::max(std::array<std::size_t, 4>{3, 2, 1, 0}, {}, pushed);
    return pushed(wheel) > warp_limit(frame.suspension_travel) ? std::optional(wheel) : std::nullopt;
}

// The share depends on the time passed, not on the frame rate: 0.5 s closes about 63 percent of
// the gap. With 0 seconds an empty resting value is still filled, and a known one does not move.
void KerbSensor::settle(const TelemetryData& frame, double seconds) {
    constexpr double memory_s = 0.5;
    const auto share = static_cast<float>(1 - std::exp(-seconds / memory_s));
    approach(travel_, frame.suspension_travel, share);
    if (const auto* height = frame.ride_height.if_told()) approach(height_, *height, share);
}

}
