#include "driving/analyses/technique/hesitation.h"

#include "driving/analyses/technique/throttle_history.h"

#include <cmath>
#include <utility>

namespace driving {

void Hesitation::watch(const Tick& tick) {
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
    if (stretch_) judge(tick, *std::exchange(stretch_, std::nullopt));
}

void Hesitation::judge(const Tick& tick, const Stretch& stretch) {
    const double seconds = stretch.to - stretch.from;
    if (seconds < 0.5) return;
    using enum coaching::Severity;
    tick.technique.add_fault(coaching::LoopAction::full_throttle_sooner,
                             seconds > 2   ? severe
                             : seconds > 1 ? moderate
                                           : mild,
                             {"hesitation", "s", seconds});
    spells.add(tick);
}

}
