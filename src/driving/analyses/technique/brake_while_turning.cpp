/*
 * Times how long hard braking and a well turned wheel go together, and reports stretches of 0.15 s
 * or more as faults, graded by length.
 */
#include "driving/analyses/technique/brake_while_turning.h"

#include <cmath>
#include <utility>

namespace driving {

void BrakeWhileTurning::watch(const Tick& tick) {
    const bool is_loaded = tick.frame.brake > 0.7F && std::fabs(tick.frame.steer_angle) > 25;
    tick.technique.watched_for(coaching::LoopAction::brake_before_lock);
    // A gap of over 0.5 s between ticks also closes the stretch, so that time without data is not
    // counted as braking.
    if (stretch_ && (!is_loaded || tick.now - stretch_->to > 0.5))
        judge(tick, *std::exchange(stretch_, std::nullopt));
    if (!is_loaded) return;
    if (!stretch_) stretch_ = {.from = tick.now};
    stretch_->to = tick.now;
    // Renewed on each loaded tick, so the fault is placed where the stretch ended.
    stretch_->at = tick.technique.now();
}

void BrakeWhileTurning::judge(const Tick& tick, const Stretch& stretch) {
    const double seconds = stretch.to - stretch.from;
    if (seconds < 0.15) return;
    using enum coaching::Severity;
    ++faults;
    tick.technique.add_fault(coaching::LoopAction::brake_before_lock,
                             seconds > 0.3   ? severe
                             : seconds > 0.2 ? moderate
                                             : mild,
                             {"brake_while_turned", "s", seconds}, stretch.at);
}

}
