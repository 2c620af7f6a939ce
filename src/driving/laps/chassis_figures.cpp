/*
 * Gathers the lowest ride height and each tyre's ratio of side force to load while the car moves
 * outside the pits, and logs them on request.
 */
#include "driving/laps/chassis_figures.h"

#include "base/log.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace driving {
namespace {

// Logged for an axle that never told a height.
constexpr float nothing = std::numeric_limits<float>::quiet_NaN();

}

void ChassisFigures::add(const telemetry::TelemetryData& frame) {
    // Written with a negation so that a NaN speed is skipped too.
    if (frame.is_in_pit || frame.is_in_pit_lane || !(frame.speed > 5)) return;
    ++ticks_;
    // One frame with a force is enough; without any, tell() stays silent.
    tells_forces_ |= frame.tyre_lateral_force != telemetry::Wheels{};
    add_height(frame.ride_height.if_told());
    constexpr float cornering = 0.3F;  // g
    if (!(std::fabs(frame.g_lat) >= cornering)) return;
    for (std::size_t wheel = 0; wheel < lateral_.size(); ++wheel) {
        // 3000 of side force on a load of 2000 is a use of 1.5. A load of 0 is sorted out by the
        // next line.
        const float use = std::fabs(frame.tyre_lateral_force[wheel] / frame.wheel_load[wheel]);
        if (!(frame.wheel_load[wheel] > 0) || !std::isfinite(use)) continue;
        LateralUse& tyre = lateral_[wheel];
        tyre.sum += use;
        tyre.peak = std::max(tyre.peak, use);
        ++tyre.samples;
    }
}

void ChassisFigures::add_height(const std::array<float, 2>* height) {
    // A height of 0 on either axle counts as missing and never becomes the lowest.
    ticks_without_height_ += !height || (*height)[0] == 0 || (*height)[1] == 0;
    if (!height) return;
    for (std::size_t axle = 0; axle < lowest_.size(); ++axle)
        if (const float now = (*height)[axle]; now > 0)
            lowest_[axle] = std::min(lowest_[axle].value_or(now), now);
}

void ChassisFigures::tell() const {
    if (!tells_forces_) return;
    if (lowest_[0] || lowest_[1])
        log_info("[AC_EVO] CVX-5867 lap min ride height front={:.1f}mm rear={:.1f}mm zero_ticks={} ticks={}",
                 lowest_[0].value_or(nothing), lowest_[1].value_or(nothing), ticks_without_height_, ticks_);
    // Also keeps the means below from dividing by 0.
    if (std::ranges::any_of(lateral_, [](const LateralUse& tyre) { return tyre.samples == 0; })) return;
    std::array<double, 4> means{};
    std::array<float, 4> peaks{};
    std::ranges::transform(lateral_, means.begin(),
                           [](const LateralUse& tyre) { return tyre.sum / tyre.samples; });
    std::ranges::transform(lateral_, peaks.begin(), &LateralUse::peak);
    // The sample count is that of the first wheel alone.
    log_info("[AC_EVO] CVX-6083 lap lateral utilisation mean=[{:.3f}] peak=[{:.3f}] samples={}",
             fmt::join(means, ", "), fmt::join(peaks, ", "), lateral_[0].samples);
}

}
