/*
 * Looks for two faults in the shared throttle history: a foot that pumps the pedal, and a wheel
 * that does not open while the throttle goes down. Each check takes its own window of the newest
 * samples and tells the technique record that it has watched before it decides. Cooldowns then
 * keep a fault that lasts from being reported on every tick.
 */
#include "driving/analyses/technique/throttle_motion.h"

#include "base/statistics.h"

#include <algorithm>

namespace driving {

namespace {

using Samples = std::span<const ThrottleHistory::Sample>;

double variance_of_changes(Samples samples) {
    double sum = 0, squares = 0;
    for (const auto& sample : samples) {
        sum += sample.change_of_rate;
        squares += sample.change_of_rate * sample.change_of_rate;
    }
    const auto count = static_cast<double>(samples.size());
    // Mean of the squares minus the square of the mean, which needs a window that is not empty.
    return squares / count - sum / count * (sum / count);
}

// How much of the time the foot changes its mind
double share_of_turns(Samples samples) {
    int turns = 0;
    // A turn is a change of sign between neighbours, where 0 counts as not positive: +5, -3, 0, +2
    // has two turns.
    for (std::size_t i = 1; i < samples.size(); ++i)
        turns += (samples[i].change_of_rate > 0) != (samples[i - 1].change_of_rate > 0);
    // 45 samples have 44 pairs, so 33 turns give exactly 0.75, which is not yet pumping.
    return turns / static_cast<double>(samples.size() - 1);
}

// By how many degrees the wheel was opened, along the straight line through all samples
double unwound(Samples samples) {
    const double per_second = slope(
        samples, [](const auto& sample) { return sample.time; },
        [](const auto& sample) { return sample.wheel; });
    // The wheel angle has no sign, so a falling slope means opening: -10 degrees a second over 0.8
    // s gives 8 degrees unwound.
    return -per_second * (samples.back().time - samples.front().time);
}

}

void ThrottleMotion::watch(const Tick& tick, const ThrottleHistory& history) {
    watch_pumping(tick, history);
    watch_wheel(tick, history);
}

void ThrottleMotion::watch_pumping(const Tick& tick, const ThrottleHistory& history) {
    constexpr double hectic = 515'000;
    const Samples samples = history.newest(45);
    if (samples.empty()) return;
    tick.technique.watched_for(coaching::LoopAction::throttle_one_press);
    const double turns = share_of_turns(samples);
    // Both must hold: frequent turns alone may be tiny tremors, and a large variance alone may be
    // one quick press.
    if (turns <= 0.75 || variance_of_changes(samples) <= hectic) return;
    if (pumping_.is_due(tick.now)) {
        ++pumps;
        tick.technique.add_fault(coaching::LoopAction::throttle_one_press,
                                 turns > 0.85 ? coaching::Severity::moderate : coaching::Severity::mild,
                                 {"throttle_oscillation_fraction", "fraction", turns});
    }
    // Restarted at each detection, even when nothing was reported, so pumping that goes on stays
    // one fault.
    pumping_.start(tick.now);
    // Starts only when due, unlike the one above, so pumping that outlasts this cooldown counts as
    // a further spell.
    if (same_spell_.start_if_due(tick.now, tick.cooldown_factor())) ++pumping_spells;
}

void ThrottleMotion::watch_wheel(const Tick& tick, const ThrottleHistory& history) {
    const Samples samples = history.newest(25);
    // Too few samples, or 25 that are spread over more than 1.6 s, do not show one movement.
    if (samples.empty() || samples.back().time - samples.front().time > 1.6) return;
    tick.technique.watched_for(coaching::LoopAction::no_steer_on_power);
    tick.technique.watched_for(coaching::LoopAction::unwind_on_throttle);
    const auto &before = samples.front(), &now = samples.back();
    const bool accelerates_out = now.throttle >= 0.3F && now.throttle - before.throttle >= 0.3F;
    // A window that reaches back into the turn-in holds lock that was added before the throttle.
    const auto is_on_power = [](const auto& sample) {
        return sample.throttle >= 0.05F && sample.brake < 0.05F;
    };
    if (!std::ranges::all_of(samples, is_on_power)) return;
    const double degrees = unwound(samples);
    // Below 12 degrees at the start there is little lock to take off, and 3 degrees or more
    // unwound is good enough. Of the rest, -4 means that lock was added on power, and +1 that the
    // wheel was merely held.
    if (!accelerates_out || before.wheel < 12 || degrees >= 3) return;
    if (wheel_.is_due(tick.now))
        tick.technique.add_fault(
            degrees < -1 ? coaching::LoopAction::no_steer_on_power : coaching::LoopAction::unwind_on_throttle,
            {}, {"steering_unwind", "deg", degrees});
    wheel_.start(tick.now);
}

}
