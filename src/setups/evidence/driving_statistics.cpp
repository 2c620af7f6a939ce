#include "setups/evidence/driving_statistics.h"

namespace setups::evidence {
namespace {

constexpr double longest_tick_s = 0.1;

}

void DrivingStatistics::see(const Moment& moment) {
    const auto& frame = moment.frame;
    const double dt = moment.now - std::exchange(seen_at_, moment.now).value_or(moment.now);
    const double tick_s = std::clamp(dt, 0.0, longest_tick_s);
    follow_suspension(moment, dt);
    follow_steering(moment, tick_s);
    const bool on_both_pedals = frame.brake > 0.05F && frame.throttle > 0.05F;
    if (on_both_pedals) sums_.overlap_s += tick_s;
    if (overlap_.begins(on_both_pedals)) ++sums_.overlaps;
}

void DrivingStatistics::follow_suspension(const Moment& moment, double dt) {
    const PerWheel<float>& travel = moment.frame.suspension_travel;
    if (const auto share = moment.frame.front_load_share()) sums_.front_share.add(*share);

    const PerAxle<double> now{axle_mean(travel, front_axle), axle_mean(travel, rear_axle)};
    const bool is_told = travel != PerWheel<float>{} && std::isfinite(now[front_axle] + now[rear_axle]);
    const auto before = std::exchange(travel_, is_told ? std::optional(now) : std::nullopt);
    const auto rate_before = std::exchange(travel_rate_, std::nullopt);
    if (!before || !travel_ || dt <= 0 || dt > longest_tick_s) return;
    travel_rate_ = {(now[0] - (*before)[0]) / dt, (now[1] - (*before)[1]) / dt};
    if (!rate_before) return;
    for (const std::size_t axle : both_axles)
        sums_.acceleration[axle].add(((*travel_rate_)[axle] - (*rate_before)[axle]) / dt);
}

void DrivingStatistics::follow_steering(const Moment& moment, double dt) {
    const double steering = std::fabs(moment.frame.steer_angle), g = std::fabs(moment.frame.g_lat);
    if (!std::isfinite(steering + g)) return;
    sums_.steering.add(steering);
    sums_.lateral_g.add(g);
    sums_.steering_times_g += steering * g;
    if (steering <= 2) return wheel_.reset();
    sums_.steering_s += dt;
    if (wheel_.step(moment.now, moment.frame.steer_angle)) ++sums_.reversals;
}

Transients DrivingStatistics::figures() const {
    Transients figures;
    if (sums_.front_share.count >= ticks_in(1)) {
        figures.front_load_ratio = sums_.front_share.mean();
        figures.weight_transfer_variation = sums_.front_share.deviation();
    }
    if (const double spread = sums_.steering.deviation() * sums_.lateral_g.deviation(); spread > 1e-9)
        figures.steering_correlation =
            (sums_.steering_times_g / sums_.steering.count - sums_.steering.mean() * sums_.lateral_g.mean())
            / spread;
    if (sums_.steering_s >= 1)
        figures.steering_smoothness = std::min(sums_.reversals * 60 / sums_.steering_s, 100.0);
    figures.overlap_time = static_cast<float>(sums_.overlap_s);
    figures.overlap_events = sums_.overlaps;
    figures.oscillation_samples = static_cast<std::uint32_t>(sums_.acceleration[front_axle].count);
    for (const std::size_t axle : both_axles)
        if (const Moments& moments = sums_.acceleration[axle]; moments.count > 0)
            figures.oscillation_mm_s2[axle] = static_cast<float>(std::sqrt(moments.squares / moments.count));
    return figures;
}

}
