#include "telemetry/story/drive_story.h"

#include "base/log.h"
#include "telemetry/frame/session_codes.h"

#include <tuple>
#include <utility>

namespace telemetry {
namespace {

bool has_risen(std::optional<std::uint32_t>& before, std::uint32_t count) {
    return std::exchange(before, count).value_or(count) != count;
}

bool is_on_lap(LapPhase phase) {
    return phase == LapPhase::OutLap || phase == LapPhase::HotLap || phase == LapPhase::InLap;
}

}

void DriveStory::connected(bool is_watched) {
    DriveStory fresh;
    std::tie(fresh.session_, fresh.run_) = std::tie(session_, run_);
    if (is_watched) {
        fresh.sessions_ = std::move(sessions_);
        fresh.sessions_.reconnected();
    }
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
    if (status == GameSessionStatus::Paused || status == GameSessionStatus::Replay) {
        pause(now);
        return events;
    }
    resume(now);
    const bool is_out_of_car = frame.is_out_of_car();
    if (sessions_.step(frame, now, is_watched || is_out_of_car)) {
        begin_session(frame);
        events.session = session_;
        events.session_begins = true;
    }
    if (is_out_of_car) {
        is_in_garage_ = true;
        const bool is_another_car = frame.speed > 1;
        if (!is_another_car)
            events.phase = phases_.step(frame);
        else if (is_on_lap(phases_.phase()))  // who takes over from a team-mate is on none yet
            phases_ = {};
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
    laps_from_line_.reset();  // a reader may count anew
    lap_position_.reset();
    waited_for_green_ = has_been_away_ = false;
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
    constexpr std::int32_t just_begun_ms = 1'000;
    events.carried_off = teleport_.step(frame);
    const bool went_back = has_risen(times_gone_back_, frame.signs.times_gone_back);
    if (events.carried_off || went_back) laps_.forget_line();
    const LapTracker::News news = laps_.step(frame, driven_at);
    const bool drives_it_again =
        went_back && !news.took_lap_back && frame.current_lap_time_ms < just_begun_ms;
    events.flashback = went_back && !drives_it_again && !events.session_begins;
    const bool is_timed_from_here = start_unnumbered_lap(frame, driven_at);
    if (is_timed_from_here && frame.session.kind() != SessionKind::race) phases_.retire_out_lap();
    events.phase = phases_.step(frame);
    events.crossed_line = news.ended_lap;
    events.lap = news.lap;
    const bool was_out_lap = (news.lap || news.lost_lap) && phases_.take_hot_lap_after_out_lap();
    if (events.lap) events.lap->was_out_lap = was_out_lap;
    events.awaits_lap_time = laps_.waits_for_time();
    events.lap_begins_anew = is_timed_from_here || drives_it_again || news.took_lap_back;
}

// A race times its first lap from the green light, and its first crossing of the line ends no lap. What was
// driven before either belongs to none.
bool DriveStory::start_unnumbered_lap(const TelemetryData& frame, Instant driven_at) {
    const auto phase = frame.session.session_phase;
    const bool on_first_lap = frame.session.kind() == SessionKind::race && frame.lap_number <= 1;
    const bool waits_for_green = phase >= session_phase::starting && phase < session_phase::running;
    const bool is_green =
        std::exchange(waited_for_green_, waits_for_green) && !waits_for_green && on_first_lap;
    // He crossed it on the formation lap, too. Some grids lie behind it.
    if (is_green && frame.normalized_position > 0.5F)
        laps_.forget_line();
    else if (is_green)
        (void)laps_.start_at_line(frame, driven_at);
    const auto before = std::exchange(lap_position_, frame.normalized_position);
    const bool turned = before && lap_position_ && *before - *lap_position_ > 0.5F;
    has_been_away_ = !waits_for_green && (has_been_away_ || (lap_position_ > 0.2F && lap_position_ < 0.8F));
    // Who has been round ends the first lap there.
    const bool comes_from_grid = on_first_lap && turned && !has_been_away_;
    const bool at_line = has_risen(laps_from_line_, frame.signs.laps_from_line) || comes_from_grid;
    return (at_line && laps_.start_at_line(frame, driven_at)) || is_green;
}

}
