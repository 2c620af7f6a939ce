#include "telemetry/story/drive_story.h"

#include "base/log.h"
#include "telemetry/frame/session_codes.h"

#include <tuple>
#include <utility>

namespace telemetry {

void DriveStory::connected() {
    DriveStory fresh;
    std::tie(fresh.session_, fresh.run_) = std::tie(session_, run_);
    *this = std::move(fresh);
}

DriveEvents DriveStory::hang() const {
    const LapPhase phase = phases_.phase();
    return {
        .session = session_, .run = run_, .phase = {phase, phase}, .awaits_lap_time = laps_.waits_for_time()};
}

DriveEvents DriveStory::step(TelemetryData& frame, Instant now, bool is_watched) {
    const GameSessionStatus status = frame.game_session_status;
    DriveEvents events = hang();
    if (frame.is_torn()) return events;
    events.is_paused = status == GameSessionStatus::Paused;
    if (events.is_paused || status == GameSessionStatus::Replay) {
        pause(now);
        return events;
    }
    resume(now);
    if (sessions_.has_begun(frame, now, is_watched)) {
        begin_session(frame);
        events.session = session_;
        events.session_begins = true;
    }
    if (status == GameSessionStatus::MenuOrInactive) {
        is_in_garage_ = true;
        events.phase = phases_.step(frame);
        return events;
    }
    follow_run(frame);
    events.run = run_;
    follow_laps(frame, now - paused_for_, events);
    finishers_.step(frame, events.crossed_line);
    return events;
}

void DriveStory::begin_session(const TelemetryData& frame) {
    log_info("[SESSION] Another session has begun (type {}, lap {})", frame.session.session_type.value_or(0),
             frame.lap_number);
    ++session_;
    phases_.begin_session();
    laps_ = {};
    teleport_ = {};
    finishers_ = {};
    is_in_garage_ = true;
}

void DriveStory::pause(Instant now) {
    if (!paused_since_) paused_since_ = last_frame_at_.value_or(now);
}

void DriveStory::resume(Instant now) {
    if (const auto since = std::exchange(paused_since_, std::nullopt)) paused_for_ += now - *since;
    last_frame_at_ = now;
}

void DriveStory::follow_run(const TelemetryData& frame) {
    if (std::exchange(is_in_garage_, frame.is_in_pit) && !frame.is_in_pit) ++run_;
}

void DriveStory::follow_laps(const TelemetryData& frame, Instant driven_at, DriveEvents& events) {
    events.carried_off = teleport_.step(frame);
    if (events.carried_off) laps_.forget_line();
    const LapTracker::News news = laps_.step(frame, driven_at);
    const Start start = new_start(frame, driven_at);
    if (start == Start::at_line && frame.session.kind() != SessionKind::race) phases_.retire_out_lap();
    events.phase = phases_.step(frame);
    events.crossed_line = news.ended_lap;
    events.lap = news.lap;
    if (events.lap) events.lap->was_out_lap = phases_.take_hot_lap_after_out_lap();
    events.awaits_lap_time = laps_.waits_for_time();
    events.lap_begins_anew = start != Start::none || news.took_lap_back;
}

DriveStory::Start DriveStory::new_start(const TelemetryData& frame, Instant driven_at) {
    const auto counts_up = [](std::optional<std::uint32_t>& before, std::uint32_t count) {
        return std::exchange(before, count).value_or(count) != count;
    };
    const bool taken_back = counts_up(laps_taken_back_, frame.signs.laps_taken_back);
    if (taken_back) laps_.forget_line();

    // A race times its first lap from the green light, and its first crossing of the line ends no lap. What
    // was driven before either belongs to none.
    const auto phase = frame.session.session_phase;
    const bool on_first_lap = frame.session.kind() == SessionKind::race && frame.lap_number <= 1;
    const bool waits_for_green = phase >= session_phase::starting && phase < session_phase::running;
    const bool is_green = std::exchange(waited_for_green_, waits_for_green) && !waits_for_green;
    const auto before = std::exchange(lap_position_, frame.normalized_position);
    const bool turned = before && lap_position_ && *before - *lap_position_ > 0.5F;
    const bool at_line = counts_up(laps_from_line_, frame.signs.laps_from_line) || (on_first_lap && turned);
    if (at_line && laps_.start_at_line(frame, driven_at)) return Start::at_line;
    if (taken_back) return Start::taken_back;
    return on_first_lap && is_green ? Start::at_green : Start::none;
}

}
