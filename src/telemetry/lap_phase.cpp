/*
 * Assigns a phase of the run to each frame from its lap number, speed, pit flags and limiter.
 * step() updates the pit lane counts, lets next_phase() choose with them, counts the out lap under
 * the phase just chosen, and last stores the lap and pit flags for comparison with the next frame.
 * The rules in next_phase() stand in order of priority and the first that holds decides, with
 * on_track_phase() as the last one.
 */
#include "telemetry/lap_phase.h"

#include <algorithm>
#include <utility>

namespace telemetry {
namespace {

// At 33 ms a frame, 91 ticks make 3.003 s where 90 would fall just short; 30 make 0.99 s.
constexpr std::uint32_t one_second = 30, three_seconds = 91;  // ticks
constexpr std::uint32_t full_out_lap = 600;  // ticks after which an out lap may become a hot one

bool stands(const TelemetryData& frame) { return frame.speed < 1; }

}

PhaseChange LapPhaseTracker::step(const TelemetryData& frame) {
    const LapPhase before = phase_;
    // Crossing the line fills the tick count, so a short out lap can end at once: begun on lap 4,
    // it may turn hot when lap 5 appears, even after 300 ticks. The step from lap 0 to 1 does not
    // count.
    if (before == LapPhase::OutLap && frame.lap_number > last_lap_ && last_lap_ > 0)
        out_lap_ticks_ = full_out_lap;
    // A lap number that falls means a new count, for which the old retirement no longer holds.
    if (frame.lap_number < last_lap_) out_lap_retired_ = false;
    if (stands(frame) && frame.speed_limiter) pit_exit_pending_ = true;
    if (frame.speed > 100) pit_exit_pending_ = false;
    // Still reads the phase of the previous frame, so it has to come before next_phase().
    count_pit_lane(frame);
    phase_ = next_phase(frame);
    count_out_lap(frame, before);
    if (before == LapPhase::OutLap && phase_ == LapPhase::HotLap && !out_lap_retired_)
        hot_lap_after_out_lap_ = true;
    last_lap_ = frame.lap_number;
    was_in_pit_ = frame.is_in_pit;
    was_in_pit_lane_ = frame.is_in_pit_lane;
    return {before, phase_};
}

LapPhase LapPhaseTracker::begin_session() {
    // If this stayed set, a car standing on lap 0 would be PostSession again on the next frame.
    had_laps_ = false;
    if (phase_ == LapPhase::PostSession) phase_ = LapPhase::PreSession;
    return phase_;
}

bool LapPhaseTracker::take_hot_lap_after_out_lap() { return std::exchange(hot_lap_after_out_lap_, false); }

// Two ways through the pit lane: out with the limiter from a standstill, or in at speed from a hot lap, which
// ends in the box.
void LapPhaseTracker::count_pit_lane(const TelemetryData& frame) {
    if (!frame.is_in_pit_lane || (frame.is_in_pit && stands(frame))) {
        limiter_lane_ticks_ = lane_fast_ticks_ = 0;
    } else if (pit_exit_pending_) {
        // Slowing to 5 or less starts this count anew, so it measures one unbroken drive.
        limiter_lane_ticks_ = frame.speed > 5 && phase_ != LapPhase::InLap ? limiter_lane_ticks_ + 1 : 0;
        lane_fast_ticks_ = 0;
    } else {
        limiter_lane_ticks_ = 0;
        // The second condition keeps the count going after the phase has changed from HotLap to
        // InLap.
        const bool driving_in = phase_ == LapPhase::HotLap || lane_fast_ticks_ > 0;
        if (frame.speed > 30 && driving_in) ++lane_fast_ticks_;
    }
}

LapPhase LapPhaseTracker::start_out_lap() {
    out_lap_retired_ = false;
    return LapPhase::OutLap;
}

LapPhase LapPhaseTracker::next_phase(const TelemetryData& frame) {
    const bool in_box = frame.lap_number > 0 && stands(frame) && frame.is_in_pit;
    box_ticks_ = in_box ? box_ticks_ + 1 : 0;
    had_laps_ = had_laps_ || frame.lap_number > 0;

    if (frame.lap_number == 0 && !had_laps_) return LapPhase::PreSession;
    if (frame.lap_number == 0 && stands(frame)) return LapPhase::PostSession;
    // A stop shorter than three seconds keeps the phase that it began in.
    if (in_box) return box_ticks_ >= three_seconds ? LapPhase::InPitBox : phase_;
    if (lane_fast_ticks_ > 0 && frame.speed > 30)
        return lane_fast_ticks_ >= one_second ? LapPhase::InLap : phase_;

    const bool left_lane = was_in_pit_lane_ && !frame.is_in_pit_lane;
    const bool was_stopping =
        phase_ == LapPhase::PreSession || phase_ == LapPhase::InLap || phase_ == LapPhase::InPitBox;
    if (left_lane && was_stopping) return start_out_lap();
    // Leaving the box starts an out lap from whatever phase came before.
    if ((was_in_pit_ && !frame.is_in_pit) || limiter_lane_ticks_ >= three_seconds) return start_out_lap();
    if (frame.lap_number == 1 && !out_lap_retired_) return LapPhase::OutLap;
    if (phase_ == LapPhase::InLap && frame.lap_number > last_lap_) return start_out_lap();
    if (phase_ == LapPhase::InPitBox) return !frame.is_in_pit && frame.speed > 5 ? start_out_lap() : phase_;
    return on_track_phase(frame);
}

LapPhase LapPhaseTracker::on_track_phase(const TelemetryData& frame) const {
    if (frame.is_in_pit_lane || frame.is_in_pit || frame.speed <= 10) return phase_;
    if (frame.lap_number <= 1) return out_lap_retired_ ? LapPhase::HotLap : phase_;
    if (phase_ != LapPhase::OutLap || out_lap_retired_) return LapPhase::HotLap;
    const bool whole_out_lap = out_lap_ticks_ >= full_out_lap && frame.lap_number > out_lap_start_lap_;
    return whole_out_lap ? LapPhase::HotLap : phase_;
}

void LapPhaseTracker::count_out_lap(const TelemetryData& frame, LapPhase before) {
    if (phase_ != LapPhase::OutLap) {
        out_lap_ticks_ = 0;
        return;
    }
    // In the lane the start follows the lap number: a line crossed there, from lap 3 to 4, does
    // not end the out lap, which then needs lap 5.
    if (before != LapPhase::OutLap || frame.is_in_pit_lane)
        out_lap_start_lap_ = frame.lap_number;
    else
        out_lap_start_lap_ = std::min(out_lap_start_lap_, frame.lap_number);
    // The cap keeps the counter from wrapping round to 0 while staying far above the threshold.
    out_lap_ticks_ = std::min(out_lap_ticks_ + 1, full_out_lap + 1'000'000);
}

}
