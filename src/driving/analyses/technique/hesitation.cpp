#include "driving/analyses/technique/hesitation.h"

#include "driving/analyses/technique/throttle_history.h"

#include <cmath>
#include <utility>

namespace driving {

void Hesitation::watch(const Tick& tick, Lines& lines) {
    const bool has_reasons = tick.may_be_race() || tick.wet || tick.takes_it_easy;
    if (has_reasons || (stretch_ && tick.now - stretch_->to > 1)) stretch_.reset();
    if (has_reasons) return;
    const telemetry::TelemetryData& frame = tick.frame;
    const float* tc = frame.tc.if_told();
    const bool hesitates = frame.throttle > 0.15F && frame.throttle < 0.85F
                           && std::fabs(frame.steer_angle) < 15 && (!tc || *tc < 0.05F);
    if (hesitates) {
        stretch_ = {stretch_ ? stretch_->from : tick.now, tick.now};
        return;
    }
    tick.technique.watched_for(coaching::LoopAction::full_throttle_sooner);
    if (stretch_) judge(tick, *std::exchange(stretch_, std::nullopt), lines);
}

void Hesitation::judge(const Tick& tick, const Stretch& stretch, Lines& lines) {
    const double seconds = stretch.to - stretch.from;
    if (seconds < 0.5) return;
    const char* key = seconds > 2   ? "throttle.hesitation_long"
                      : seconds > 1 ? "throttle.hesitation_med"
                                    : "throttle.hesitation_short";
    tick.technique.add_fault(key, {"hesitation", "s", seconds});
    if (line.is_to_be_told(tick)) lines.add(throttle_line(tick, key, "reason.throttle.partial_on_straight"));
}

}
