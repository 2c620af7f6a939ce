/*
 * Looks for a sudden lift of the throttle in a fast corner and reports it by how far the pedal
 * fell. A lift is opened by begin(), deepened by follow() until it is over, and judged only after
 * a wait, since braking or a slide in the meantime discards it.
 */
#include "driving/analyses/technique/lift_off.h"

#include "driving/analyses/technique/shift_by_hand.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CauseEvidence;
using coaching::LoopAction;

namespace {

constexpr double longest_lift = 0.4;  // s; and as long the driver may still reach for the brake

// rad; 0 where the game does not tell: then a lift is judged by the foot alone
float rear_slip(const telemetry::TelemetryData& frame) {
    const telemetry::Wheels* angles = frame.slip_angle.if_told();
    return angles ? (std::fabs((*angles)[2]) + std::fabs((*angles)[3])) / 2 : 0;
}
bool is_cornering_fast(const telemetry::TelemetryData& frame) {
    return std::fabs(frame.g_lat) > 0.3F && frame.speed > 80;
}

}

void LiftOff::observe(const Tick& tick) {
    if (tick.qualifying) return;  // what is risked there is the driver's own affair
    const telemetry::TelemetryData& frame = tick.frame;
    // Pushing first matters: begin() takes the maximum of this history, which must not be empty.
    throttle_.push_back({tick.now, frame.throttle});
    while (tick.now - throttle_.front().time > 0.2) throttle_.pop_front();

    const bool slides = is_cornering_fast(frame) && rear_slip(frame) > 0.61F;
    if (slides || frame.brake > 0.05F) {
        // The throttle from before the slide or the braking must not serve as the height of a
        // later lift.
        throttle_.clear();
        lift_.reset();
    } else if (!lift_) {
        lift_ = begin(tick);
    } else if (!lift_->is_over) {
        follow(*lift_, tick);
    } else if (tick.now - lift_->to >= longest_lift) {
        // The wait runs from the lowest point. Had he braked within it, the lift would have been
        // the way to the brake.
        judge_lift(*lift_, tick);
        throttle_.clear();
        lift_.reset();
    }
}

void LiftOff::judge_lift(const Lift& lift, const Tick& tick) {
    if (is_shift_by_hand(lift.at, tick)) return;
    // From 0.9 down to 0.05 is a drop of 0.85 and severe; down to 0.4 it is 0.5 and the milder
    // fault.
    const float drop = lift.before - lift.lowest;
    const CauseEvidence evidence{"throttle_drop", "fraction", drop};
    if (drop > 0.8F)
        tick.technique.add_fault(LoopAction::lift_gently, coaching::Severity::severe, evidence, lift.at);
    else
        tick.technique.add_fault(LoopAction::no_lift_mid_corner, {}, evidence, lift.at);
}

std::optional<LiftOff::Lift> LiftOff::begin(const Tick& tick) const {
    const Sample& highest = std::ranges::max(throttle_, {}, &Sample::throttle);
    const float now = tick.frame.throttle;
    if (!is_cornering_fast(tick.frame) || highest.throttle - now < 0.35F) return std::nullopt;
    // The lift starts at the highest sample of the last 0.2 s, not at the tick that noticed it.
    return Lift{highest.time, tick.now, highest.throttle, now, tick.technique.now()};
}

void LiftOff::follow(Lift& lift, const Tick& tick) {
    const float throttle = tick.frame.throttle;
    const bool goes_on = throttle < lift.lowest;
    if (goes_on) {
        lift.lowest = throttle;
        lift.to = tick.now;
    }
    // It is over once the throttle stops falling, reaches 0 or has been falling for 0.4 s.
    if (goes_on && throttle > 0 && tick.now - lift.from < longest_lift) return;
    lift.is_over = true;
}

}
