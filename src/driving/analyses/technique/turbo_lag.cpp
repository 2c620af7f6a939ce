/*
 * Compares the boost now with the highest of the last 15 samples while the throttle is nearly
 * full, and reports a clear and lasting drop as a fault.
 */
#include "driving/analyses/technique/turbo_lag.h"

#include <algorithm>

namespace driving {

void TurboLag::watch(const Tick& tick, const ThrottleHistory& history) {
    using Sample = ThrottleHistory::Sample;
    constexpr float least_boost = 0.2F, least_drop = 0.5F;  // bar
    const auto samples = history.newest(15);
    if (samples.empty() || samples.back().boost < least_boost || samples.back().throttle < 0.8F) return;
    const auto is_in_gear = [&](const Sample& sample) { return sample.gear == tick.frame.gear; };
    if (!std::ranges::all_of(samples, is_in_gear)) return;  // by hand, a shift takes the boost with it
    const float highest = std::ranges::max(samples, {}, &Sample::boost).boost;
    const float drop = highest - samples.back().boost;
    const auto is_low = [&](const Sample& sample) { return sample.boost <= 0.95F * highest; };
    // The last five samples must all be low, so a short dip does not count. With at least 0.2 bar
    // left, a drop above 0.5 also keeps the divisor below from being zero. From 1.5 to 0.8 bar is
    // 47 %, which is severe.
    if (drop <= least_drop || !std::ranges::all_of(samples.last(5), is_low)) return;
    const double percent = 100.0 * drop / highest;
    if (same_.is_due(tick.now))
        tick.technique.add_fault(coaching::LoopAction::keep_boost,
                                 percent > 40 ? coaching::Severity::severe : coaching::Severity::mild,
                                 {"boost_drop", "%", percent});
    same_.start(tick.now);
}

}
