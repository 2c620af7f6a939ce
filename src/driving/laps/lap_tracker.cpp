#include "driving/laps/lap_tracker.h"

#include "base/log.h"

#include <utility>

namespace driving {
namespace {

constexpr double pit_lane_confirmation_s = 1.0;
constexpr double longest_wait_s = 2.0;  // for the lap time and for the pit lane
constexpr std::int32_t most_laps_at_once = 100;

bool in_pit_area(const telemetry::TelemetryData& frame) { return frame.is_in_pit || frame.is_in_pit_lane; }

}

std::optional<CompletedLap> LapTracker::step(const telemetry::TelemetryData& frame,
                                             std::optional<std::int64_t> session, Instant now) {
    follow_pit_lane(frame, now);
    const bool other_session = session_ && session && session_ != session;
    if (session) session_ = session;
    const bool jumped = lap_ > 0 && (frame.lap_number < lap_ || frame.lap_number - lap_ > most_laps_at_once);
    std::optional<CompletedLap> lap;
    if (other_session || jumped) {
        log_info("[LAP_TRACKER] Re-baselining (session_changed={}, lap {} -> {})", other_session, lap_,
                 frame.lap_number);
        if (pending_) log_info("[LAP_TRACKER] Discarded pending lap from previous session on reset");
        reset(frame, now);
    } else if (pending_) {
        lap = settle(frame, now);
    } else if (lap_ < 1) {
        reset(frame, now);
    } else if (frame.lap_number > lap_) {
        lap = end_lap(frame, now);
    }
    last_game_time_ms_ = frame.last_lap_time_ms;
    return lap ? completed_lap_checked(*lap) : std::nullopt;
}

void LapTracker::follow_pit_lane(const telemetry::TelemetryData& frame, Instant now) {
    if (!in_pit_area(frame)) {
        if (in_pit_lane_since_ && !pit_lane_confirmed_)
            log_info(
                "[LAP_TRACKER] CVX-3872: ignored a {:.2f}s pit-lane contact, under the {:.1f}s threshold",
                seconds_between(*in_pit_lane_since_, now), pit_lane_confirmation_s);
        in_pit_lane_since_.reset();
        pit_lane_confirmed_ = false;
        return;
    }
    if (!in_pit_lane_since_) in_pit_lane_since_ = now;
    const double stay = seconds_between(*in_pit_lane_since_, now);
    if (stay < pit_lane_confirmation_s) return;
    if (!std::exchange(in_lap_, true))
        log_info("[LAP_TRACKER] CVX-3872: pit lane confirmed after {:.2f}s continuous", stay);
    if (!std::exchange(pit_lane_confirmed_, true)) from_finish_line_ = false;
}

void LapTracker::reset(const telemetry::TelemetryData& frame, Instant now) {
    pending_.reset();
    lap_ = frame.lap_number;
    finish_line_crossed_at_ = now;
    finish_line_speed_ = frame.speed;
    in_lap_ = pit_lane_confirmed_;
    from_finish_line_ = false;
}

// The game's lap counter has moved on.
std::optional<CompletedLap> LapTracker::end_lap(const telemetry::TelemetryData& frame, Instant now) {
    const double measured = seconds_between(finish_line_crossed_at_, now);
    const std::int32_t game_time = frame.last_lap_time_ms;
    CompletedLap lap{.lap_time = game_time > 0 ? game_time / 1000.0 : measured,
                     .start_speed = std::exchange(finish_line_speed_, frame.speed),
                     .end_speed = frame.speed,
                     .lap_number = std::exchange(lap_, frame.lap_number),
                     .visited_pit_lane = std::exchange(in_lap_, pit_lane_confirmed_)};
    finish_line_crossed_at_ = now;
    from_finish_line_ = true;

    const bool is_old_time = game_time > 0 && game_time == last_game_time_ms_ && measured > longest_wait_s;
    const bool may_be_in_lap = in_pit_area(frame) && !pit_lane_confirmed_ && !lap.visited_pit_lane;
    if (!is_old_time && !may_be_in_lap) return lap;
    pending_ = Pending{.lap = lap,
                       .measured_time = measured,
                       .since = now,
                       .game_time_ms = game_time,
                       .has_time = !is_old_time,
                       .may_be_in_lap = may_be_in_lap};
    return std::nullopt;
}

// A lap that has ended waits for its time, and to see whether it led into the pits.
std::optional<CompletedLap> LapTracker::settle(const telemetry::TelemetryData& frame, Instant now) {
    if (pending_->may_be_in_lap) {
        if (pit_lane_confirmed_) {
            pending_->lap.visited_pit_lane = true;
            log_info(
                "[LAP_TRACKER] CVX-3893: lap {} marked as an in-lap; its pit entry was under the {:.1f}s "
                "dwell at the line",
                pending_->lap.lap_number, pit_lane_confirmation_s);
        }
        pending_->may_be_in_lap = !pit_lane_confirmed_ && in_pit_area(frame);
    }
    if (!pending_->has_time && frame.last_lap_time_ms > 0
        && frame.last_lap_time_ms != pending_->game_time_ms) {
        pending_->lap.lap_time = frame.last_lap_time_ms / 1000.0;
        pending_->has_time = true;
    }
    if (!pending_->has_time || pending_->may_be_in_lap) {
        if (seconds_between(pending_->since, now) < longest_wait_s) return std::nullopt;
        if (!pending_->has_time) pending_->lap.lap_time = pending_->measured_time;
        log_info(
            "[LAP_TRACKER] Lap {} did not resolve within {:.1f}s (fresh_time={} awaiting_pit={}); emitting "
            "with {:.3f}s",
            pending_->lap.lap_number, longest_wait_s, pending_->has_time, pending_->may_be_in_lap,
            pending_->lap.lap_time);
    }
    return std::exchange(pending_, std::nullopt)->lap;
}

bool LapTracker::start_at_finish_line(float speed, Instant crossed_at) {
    if (pending_ || from_finish_line_) return false;
    finish_line_crossed_at_ = crossed_at;
    finish_line_speed_ = speed;
    in_lap_ =
        in_pit_lane_since_ && seconds_between(*in_pit_lane_since_, crossed_at) >= pit_lane_confirmation_s;
    from_finish_line_ = true;
    return true;
}

}
