/*
 * Follows two stretches side by side, one with both pedals up and one with a trace of throttle on
 * a straight, and judges each when its condition ends. Longer ones enter the session's figures,
 * and those whose loss of speed fits become faults as well. A request to save fuel drops both
 * unjudged.
 */
#include "driving/analyses/technique/coasting.h"

#include "driving/analyses/technique/shift_by_hand.h"
#include "driving/driving_snapshot.h"

#include <cmath>
#include <utility>

namespace driving {

using enum coaching::LoopAction;

void Coasting::extend(std::optional<Stretch>& stretch, const Tick& tick) {
    const float speed = tick.frame.speed;
    if (!stretch) stretch = {.from = tick.now, .speed_before = speed, .at = tick.technique.now()};
    stretch->to = tick.now;
    stretch->speed = speed;
}

void Coasting::watch(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    // From here on publish() gives zeros instead of nothing, and count() relies on the value being
    // there.
    if (!all_) all_ = SessionFigures::Coasts();
    // A stretch that was not extended for over a second is dropped, as the time between is
    // unknown.
    for (std::optional<Stretch>* open : {&rolling_, &half_throttle_})
        if (tick.asked_to_save || (*open && tick.now - (*open)->to > 1)) open->reset();
    if (tick.asked_to_save) return;

    const bool is_off_brake = frame.brake < 0.05F && frame.speed > 50;
    if (is_off_brake && frame.throttle < 0.05F) {
        extend(rolling_, tick);
    } else {
        // The stretch is taken out before it is judged, so it cannot be counted twice.
        if (rolling_) judge_rolling(tick, *std::exchange(rolling_, std::nullopt));
        tick.technique.watched_for(no_coast);
        tick.technique.watched_for(throttle_to_brake);
    }
    const bool is_straight = std::fabs(frame.g_lat) <= 0.3F;
    if (is_off_brake && is_straight && frame.throttle >= 0.05F && frame.throttle < 0.15F) {
        extend(half_throttle_, tick);
    } else {
        if (half_throttle_) judge_half_throttle(tick, *std::exchange(half_throttle_, std::nullopt));
        if (is_straight) tick.technique.watched_for(pick_a_pedal);
    }
}

void Coasting::judge_rolling(const Tick& tick, const Stretch& stretch) {
    const double seconds = tick.now - stretch.from;
    const float lost = stretch.speed_before - tick.frame.speed;
    if (seconds < 0.3 || is_shift_by_hand(stretch.at, tick)) return;
    count(seconds);
    // It stays in the figures, but gives no fault.
    if (lost < 1 || lost > 30) return;  // not by rolling alone
    const coaching::CauseEvidence evidence{"coast", "s", seconds};
    // The pedal that ended the roll picks the fault: the brake means he was slow from throttle to
    // brake.
    if (tick.frame.brake >= 0.05F)
        tick.technique.add_fault(throttle_to_brake, {}, evidence);
    else
        tick.technique.add_fault(
            no_coast, seconds > 0.5 ? coaching::Severity::moderate : coaching::Severity::mild, evidence);
}

void Coasting::judge_half_throttle(const Tick& tick, const Stretch& stretch) {
    const double seconds = stretch.to - stretch.from;
    if (seconds < 0.5) return;
    count(seconds);
    // Half a second may cost up to 15 km/h; more than that was not the light throttle alone.
    if (stretch.speed_lost() <= 2 || stretch.speed_lost() > 30 * seconds) return;
    // Outside a corner the stretch is only counted.
    if (stretch.at.corner)
        tick.technique.add_fault(pick_a_pedal, {}, {"partial_coast", "s", seconds}, stretch.at);
}

void Coasting::count(double seconds) {
    ++all_->count;
    all_->seconds += static_cast<float>(seconds);
}

void Coasting::publish(const Tick&, DrivingSnapshot& snapshot) const { snapshot.figures.coasting = all_; }

}
