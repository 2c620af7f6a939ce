/*
 * Measures the time between letting go of the brake and turning the wheel, and reports it as a
 * fault when it is longer than the corner, the session and the grip allow. A release waits in
 * `released_` until steering, renewed braking or two seconds end it.
 */
#include "driving/analyses/technique/brake_gap.h"

#include "driving/driving_snapshot.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

namespace {

// A tight corner forgives a longer one, a slippery road a shorter one.
double longest_allowed(const Tick& tick) {
    // In a race, a curvature of 0.015 allows 0.25 * 1.2 = 0.3 s. A grip scale below 1 does not
    // lengthen that.
    const double base = tick.race ? 0.25 : 0.2;
    const float bend = tick.curvature.value_or(0.01F);
    const double by_corner = bend > 0.02F ? 1.5 : bend > 0.01F ? 1.2 : bend > 0.005F ? 1.0 : 0.8;
    const float grip = tick.frame.session.track_grip_scales().first;
    return base * by_corner / std::max(grip, 1.0F);
}

}

void BrakeGap::watch(const Tick& tick) {
    has_watched_ = true;
    tick.technique.watched_for(coaching::LoopAction::brake_into_turn_in);
    // Where the wheels lock early, as on ice, the pedal is never far down, and a third of that still brakes.
    constexpr float enough = 0.15F, share_of_peak = 0.3F;
    // A peak of 0.3 lowers the threshold to 0.09; from a peak of 0.5 on it stays at 0.15.
    const float brake = tick.frame.brake,
                least = peak_ > 0 ? std::min(enough, share_of_peak * peak_) : enough;
    if (brake > least) {
        peak_ = std::max(peak_, brake);
        released_.reset();
    } else if (std::exchange(peak_, 0.0F) > 0) {
        released_ = {tick.now, tick.frame.speed};
    } else if (released_ && tick.now - released_->time > 2) {
        released_.reset();
    } else if (released_ && std::fabs(tick.frame.steer_angle) > 5) {
        // Emptying `released_` here makes each release count once, however long he keeps turning.
        judge(tick, *std::exchange(released_, std::nullopt));
    }
}

void BrakeGap::judge(const Tick& tick, const Release& release) {
    const double gap = tick.now - release.time, allowed = longest_allowed(tick);
    if (gap <= allowed) return;
    ++faults;
    using enum coaching::Severity;
    tick.technique.add_fault(coaching::LoopAction::brake_into_turn_in,
                             gap > 1.8 * allowed   ? severe
                             : gap > 1.4 * allowed ? moderate
                                                   : mild,
                             {"dead_zone", "s", gap});
    // Half a second at 180 km/h is 25 m.
    metres_.add(static_cast<float>(gap) * release.speed / 3.6F);
}

void BrakeGap::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (has_watched_) snapshot.figures.dead_zone_m = metres_.value().value_or(0);
}

}
