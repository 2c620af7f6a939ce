#include "driving/analyses/technique/hesitation.h"

#include "driving/analyses/technique/throttle_history.h"
#include "driving/tick/behind_car.h"

#include <cmath>
#include <utility>

namespace driving {

void Hesitation::watch(const Tick& tick) {
    const bool has_reasons =
        tick.may_be_race() || tick.wet || tick.takes_it_easy || is_behind_slower_car(tick);
    if (has_reasons || (stretch_ && tick.now - stretch_->to > 1)) stretch_.reset();
    if (has_reasons) return;
    const telemetry::TelemetryData& frame = tick.frame;
    const float* tc = frame.tc.if_told();
    const bool turns = std::fabs(frame.steer_angle) >= 15;
    if (turns) stretch_.reset();  // that was no straight, he only went from one corner into the next
    const bool hesitates = frame.throttle > 0.15F && frame.throttle < 0.85F && !turns && (!tc || *tc < 0.05F);
    constexpr float a_push = 0.1F;
    if (hesitates && stretch_ && frame.throttle < stretch_->throttle + a_push) {
        stretch_->to = tick.now;
        return;
    }
    if (stretch_) judge(tick, *std::exchange(stretch_, std::nullopt));
    if (hesitates)
        stretch_ = {tick.now, tick.now, frame.throttle};
    else
        tick.technique.watched_for(coaching::LoopAction::full_throttle_sooner);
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
