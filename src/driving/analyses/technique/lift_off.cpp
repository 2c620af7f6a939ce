#include "driving/analyses/technique/lift_off.h"

#include "base/texts.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::Priority;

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

Priority priority_at(const Tick& tick, float speed) {
    const float bend = tick.sharpest_ahead.value_or(0);
    const bool is_dangerous = (speed > 150 && bend > 0.005F) || (speed > 120 && bend > 0.01F);
    return is_dangerous ? Priority::high : Priority::medium;
}

}

void LiftOff::judge(const Tick& tick, Lines& lines) {
    constexpr double fresh_s = 3;
    auto line = std::exchange(found_, std::nullopt);
    if (line && tick.now - *line_.started <= fresh_s) lines.add(std::move(*line));
}

void LiftOff::observe(const Tick& tick) {
    if (tick.qualifying) return;  // what is risked there is the driver's own affair
    const telemetry::TelemetryData& frame = tick.frame;
    throttle_.push_back({tick.now, frame.throttle});
    while (tick.now - throttle_.front().time > 0.2) throttle_.pop_front();

    const bool slides = is_cornering_fast(frame) && rear_slip(frame) > 0.61F;
    if (slides) tell_of_slide(tick, rear_slip(frame), frame.speed);
    if (slides || frame.brake > 0.05F) {
        throttle_.clear();
        lift_.reset();
    } else if (!lift_) {
        lift_ = begin(tick);
    } else if (!lift_->is_over) {
        follow(*lift_, tick);
    } else if (tick.now - lift_->to >= longest_lift) {
        judge_lift(tick, *lift_);
        throttle_.clear();
        lift_.reset();
    }
}

std::optional<LiftOff::Lift> LiftOff::begin(const Tick& tick) const {
    const Sample& highest = std::ranges::max(throttle_, {}, &Sample::throttle);
    const float now = tick.frame.throttle;
    if (!is_cornering_fast(tick.frame) || highest.throttle - now < 0.35F) return std::nullopt;
    return Lift{highest.time, tick.now, highest.throttle, now, tick.technique.now()};
}

void LiftOff::follow(Lift& lift, const Tick& tick) {
    const float throttle = tick.frame.throttle;
    const bool goes_on = throttle < lift.lowest;
    if (goes_on) {
        lift.lowest = throttle;
        lift.to = tick.now;
    }
    if (goes_on && throttle > 0 && tick.now - lift.from < longest_lift) return;
    lift.is_over = true;
    lift.speed = tick.frame.speed;
    lift.slip = rear_slip(tick.frame);
}

void LiftOff::judge_lift(const Tick& tick, const Lift& lift) {
    const float drop = lift.before - lift.lowest;
    const char* key = drop > 0.8F ? "liftoff.snap_severe" : "liftoff.full_lift";
    tick.technique.add_fault(key, {"throttle_drop", "fraction", drop}, lift.at);
    if (lift.slip > 0.1F) return tell_of_slide(tick, lift.slip, lift.speed);
    tell(tick, {.key = key,
                .priority = priority_at(tick, lift.speed),
                .corner_number = lift.at.corner,
                .reason = tick.texts.translate("reason.lift_off.weight_forward",
                                               {{"kmh", fmt::format("{:.0f}", lift.speed)}})});
}

void LiftOff::tell_of_slide(const Tick& tick, float slip, float speed) {
    coaching::CoachingMessage line{.key = "liftoff.slip_minor",
                                   .priority = Priority::low,
                                   .corner_number = tick.technique.now().corner,
                                   .reason = tick.texts.translate("reason.lift_off.rear_sliding")};
    if (slip >= 0.13F) {
        line.key = slip >= 0.2F    ? "liftoff.slip_severe"
                   : slip >= 0.16F ? "liftoff.slip_moderate"
                                   : "liftoff.slip_mild";
        line.priority = slip >= 0.16F ? Priority::high : priority_at(tick, speed);
    }
    tell(tick, std::move(line));
}

void LiftOff::tell(const Tick& tick, coaching::CoachingMessage line) {
    if (!line_.start_if_due(tick.now, tick.cooldown_factor())) return;
    line.expiry_s = 10;
    line.category = "lift_off_oversteer";
    found_ = std::move(line);
}

}
