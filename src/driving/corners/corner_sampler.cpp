/*
 * Gathers one pass through a corner, frame by frame. The distance along the lap gives the phase,
 * and the phase decides which speeds, times and brake points a frame may set. Sums and counts are
 * kept instead of the frames, so that means and shares can be worked out afterwards.
 */
#include "driving/corners/corner_sampler.h"

#include "telemetry/frame/balance.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

CornerPhase corner_phase(const names::CornerDefinition& corner, float distance) {
    // A boundary belongs to the phase it opens: with entry at 100 and apex at 150, 100 is entry
    // and 150 is apex.
    if (distance < static_cast<float>(corner.distance_entry)) return CornerPhase::approach;
    if (distance < static_cast<float>(corner.distance_apex)) return CornerPhase::entry;
    return distance < static_cast<float>(corner.distance_exit) ? CornerPhase::apex : CornerPhase::exit;
}

void CornerSampler::add(const telemetry::TelemetryData& frame) {
    const CornerPhase phase = corner_phase(corner, frame.distance);
    ++samples;
    lap_invalid |= !frame.is_valid_lap;
    tc_samples += frame.tc_works().is(true);
    abs_samples += frame.abs_works().is(true);
    // One sample without this figure makes it unknown for the whole pass.
    knows_tc &= frame.tc_works().is_told();
    if (phase != CornerPhase::approach) note_lowest_speed(frame);  // which may hold the corner before
    note_brake(frame, phase);
    note_balance(frame);
    if (phase == CornerPhase::entry && !entry_time) {
        entry_speed = frame.speed;
        entry_time = frame.timestamp;
    }
    // Also set by a frame in the exit phase, in case none fell between apex and exit.
    if (phase >= CornerPhase::apex && !apex_time) apex_time = frame.timestamp;
    if (phase == CornerPhase::exit) {
        // Overwritten by each later frame, while the exit time stays that of the first.
        exit_speed = frame.speed;
        if (!exit_time) exit_time = frame.timestamp;
    }
}

void CornerSampler::note_lowest_speed(const telemetry::TelemetryData& frame) {
    if (!(frame.speed > 0 && frame.speed < lowest_speed)) return;
    lowest_speed = frame.speed;
    apex_distance = frame.distance > 0 ? std::optional(frame.distance) : std::nullopt;
    if (frame.gear > 0) gear_at_apex = static_cast<std::uint8_t>(std::min(frame.gear, 255));
}

// Where the brake went down last on the approach; behind the turn-in only when it had not before, or was just
// dabbed there, for a kink say.
void CornerSampler::note_brake(const telemetry::TelemetryData& frame, CornerPhase phase) {
    // Noted before the return, so that a release in a later phase is seen too.
    const bool was_braking = std::exchange(braking_, frame.brake > 0.2F);
    if (!braking_ || phase > CornerPhase::entry) return;
    if (!was_braking) pressed_at_ = frame.distance;
    const bool is_first = !was_braking && (phase == CornerPhase::approach || !brake_point);
    // After a dab of 0.25 on the approach, a new press behind the turn-in takes over once it
    // exceeds 0.5. The brake point is then where that press began, not where it became hard.
    if (is_first || (brake_point != pressed_at_ && frame.brake > 2 * hardest_)) {
        brake_point = pressed_at_;
        hardest_ = 0;
    }
    if (brake_point == pressed_at_) hardest_ = std::max(hardest_, frame.brake);
}

void CornerSampler::note_balance(const telemetry::TelemetryData& frame) {
    if (const auto front = frame.front_load_share()) {
        front_share_sum += *front;
        // With the sum and the count, the squares later give the spread.
        front_share_squares += *front * *front;
        ++front_share_samples;
    }
    slip_balance_sum += slide_balance(frame).value_or(0);
}

}
