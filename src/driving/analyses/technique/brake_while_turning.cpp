#include "driving/analyses/technique/brake_while_turning.h"

#include "base/texts.h"

#include <cmath>
#include <utility>

namespace driving {

void BrakeWhileTurning::watch(const Tick& tick, Lines& lines) {
    const bool is_loaded = tick.frame.brake > 0.7F && std::fabs(tick.frame.steer_angle) > 25;
    tick.technique.watched_for(coaching::LoopAction::brake_before_lock);
    if (stretch_ && (!is_loaded || tick.now - stretch_->to > 0.5))
        judge(tick, *std::exchange(stretch_, std::nullopt), lines);
    if (!is_loaded) return;
    if (!stretch_) stretch_ = {.from = tick.now};
    stretch_->to = tick.now;
    stretch_->at = tick.technique.now();
}

void BrakeWhileTurning::judge(const Tick& tick, const Stretch& stretch, Lines& lines) {
    const double seconds = stretch.to - stretch.from;
    if (seconds < 0.15) return;
    const char* key = seconds > 0.3   ? "trail.brake_steer_severe"
                      : seconds > 0.2 ? "trail.brake_steer_moderate"
                                      : "trail.brake_steer_mild";
    ++faults;
    tick.technique.add_fault(key, {"brake_while_turned", "s", seconds}, stretch.at);
    if (!line_.start_if_due(tick.now, tick.cooldown_factor())) return;
    lines.add({.key = key,
               .expiry_s = 8,
               .category = "level2_trail_braking_brake_steer",
               .corner_number = stretch.at.corner,
               .reason = tick.texts.translate("reason.trail.heavy_mid_corner")});
}

}
