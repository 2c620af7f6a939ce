#include "driving/analyses/technique/hesitation.h"

#include "driving/analyses/technique/throttle_history.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

// Who lets a faster car by lifts for it, and who has come up to a slower one waits for his chance. Only the
// road between them counts: in a lobby everybody is on a lap of his own, and the first one has no times yet.
bool has_company(const Tick& tick) {
    constexpr float close_s = 1.2F, same_car_m = 1;
    const float own_place = tick.frame.normalized_position.value_or(NAN);
    const float close_m = close_s * tick.frame.speed / 3.6F;
    return std::ranges::any_of(tick.standings.opponents, [&](const telemetry::OpponentData& car) {
        const float between_m =
            std::fabs(std::remainder(car.lap_distance - own_place, 1.0F)) * tick.track.length_m;
        return car.is_active && car.is_on_track() && between_m > same_car_m && between_m < close_m;
    });
}

}

void Hesitation::watch(const Tick& tick) {
    const bool has_reasons = tick.may_be_race() || tick.wet || tick.takes_it_easy
                             || tick.is_behind_slower_car() || has_company(tick);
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
