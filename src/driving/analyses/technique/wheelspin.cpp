/*
 * Reports two faults, both only while traction control is told and at work: a throttle that rises
 * too fast, and spinning that lasts. The first takes its rate from the shared history, the second
 * counts ticks in a row.
 */
#include "driving/analyses/technique/wheelspin.h"

namespace driving {

using coaching::Severity;

void Wheelspin::watch(const Tick& tick, const ThrottleHistory& history) {
    watch_spikes(tick, history.now().rate);
    watch_spinning(tick);
}

void Wheelspin::watch_spikes(const Tick& tick, double rate) {
    tick.technique.watched_for(coaching::LoopAction::throttle_progressive);
    // In the wet the limit is fixed; in the dry it shrinks or grows with the grip of the track.
    const double limit = tick.wet ? 0.18 : 0.35 * tick.frame.session.track_grip_scales().second;
    const float* tc = tick.frame.tc.if_told();
    if (rate <= limit || !tc || *tc < 0.05F) return;
    const bool is_new = same_spike_.is_due(tick.now);
    // Restarted by a repeated spike too, so spikes in close succession stay one stab.
    same_spike_.start(tick.now);
    if (!is_new) return;
    const Severity severity = *tc > 0.3F ? Severity::severe : Severity::mild;
    tick.technique.add_fault(coaching::LoopAction::throttle_progressive, severity,
                             {"throttle_rate", "fraction/s", rate});
    stabs.add(tick);
}

void Wheelspin::watch_spinning(const Tick& tick) {
    constexpr std::uint32_t lasting = 45;  // frames, 1.5 s
    const telemetry::TelemetryData& frame = tick.frame;
    const float* tc = frame.tc.if_told();
    if (frame.throttle <= 0.3F || !tc || *tc <= 0.15F || frame.speed <= 30) {
        tick.technique.watched_for(coaching::LoopAction::part_throttle_till_straight);
        // A single tick outside these limits breaks the run.
        spinning_frames_ = 0;
        return;
    }
    if (++spinning_frames_ < lasting) return;
    // Counts anew after each fault, so 90 such ticks in a row give two.
    spinning_frames_ = 0;
    const Severity severity = *tc >= 0.36F ? Severity::severe : Severity::mild;
    tick.technique.add_fault(coaching::LoopAction::part_throttle_till_straight, severity,
                             {"tc_duration", "s", 1.5});
}

}
