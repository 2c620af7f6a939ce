#include "driving/analyses/technique/wheelspin.h"

namespace driving {

void Wheelspin::watch(const Tick& tick, const ThrottleHistory& history, Lines& lines) {
    watch_spikes(tick, history.now().rate, lines);
    watch_spinning(tick, lines);
}

void Wheelspin::watch_spikes(const Tick& tick, double rate, Lines& lines) {
    tick.technique.watched_for(coaching::LoopAction::throttle_progressive);
    const double limit = tick.wet ? 0.18 : 0.35 * tick.frame.session.track_grip_scales().second;
    const float* tc = tick.frame.tc.if_told();
    if (rate <= limit || !tc || *tc < 0.05F) return;
    const bool is_new = same_spike_.is_due(tick.now);
    same_spike_.start(tick.now);
    if (!is_new) return;
    const char* key = *tc > 0.3F ? "throttle.tc_spike_severe" : "throttle.tc_spike_mild";
    tick.technique.add_fault(key, {"throttle_rate", "fraction/s", rate});
    if (spike_line.is_to_be_told(tick))
        lines.add(throttle_line(tick, key, "reason.throttle.electronics_fighting"));
}

void Wheelspin::watch_spinning(const Tick& tick, Lines& lines) {
    constexpr std::uint32_t lasting = 45;  // frames, 1.5 s
    const telemetry::TelemetryData& frame = tick.frame;
    const float* tc = frame.tc.if_told();
    if (frame.throttle <= 0.3F || !tc || *tc <= 0.15F || frame.speed <= 30) {
        tick.technique.watched_for(coaching::LoopAction::part_throttle_till_straight);
        spinning_frames_ = 0;
        return;
    }
    if (++spinning_frames_ < lasting) return;
    spinning_frames_ = 0;
    const char* key = *tc >= 0.36F ? "throttle.tc_sustained_severe" : "throttle.tc_sustained_mild";
    tick.technique.add_fault(key, {"tc_duration", "s", 1.5});
    if (!spinning_line_.start_if_due(tick.now, tick.cooldown_factor())) return;
    coaching::CoachingMessage line = throttle_line(tick, key, "reason.throttle.persistent_wheelspin");
    line.fingerprint = coaching::fingerprint("sustained_tc");
    lines.add(std::move(line));
}

}
