/*
 * Tells the driver his place in qualifying once his news has had time to settle. A new best lap,
 * the end of the session, or a place that differs from the told one after it sets the clock in
 * news_since_; a push lap keeps setting it back, and the line goes out when the clock has run for
 * settled_s.
 */
#include "driving/analyses/radio/qualifying_place.h"

#include "coaching/trigger.h"
#include "driving/analyses/radio/radio.h"
#include "telemetry/frame/session_codes.h"

#include <utility>

namespace driving {

namespace {

// For him, or for all
bool is_over(const telemetry::TelemetryData& frame) {
    return frame.signs.has_finished.value_or(false)
           || frame.session.session_phase >= telemetry::session_phase::over;
}

}

bool QualifyingPlace::matters(const Tick& tick) { return tick.qualifying && Radio::calls_places(tick); }

void QualifyingPlace::judge(const Tick& tick, Lines& lines) {
    constexpr double settled_s = 8;  // he has heard his time by then
    const std::int32_t place = tick.place.position;
    const auto best = tick.standings.player_best_lap_time_ms;
    // The exchange stores the time at each tick, so a change is news once; a best time that
    // vanishes is stored but is no news.
    const bool is_better = std::exchange(best_ms_, best) != best && best;
    const bool over = is_over(tick.frame), has_ended = !std::exchange(was_over_, over) && over;
    // Others may still be on their last laps.
    if (is_better || has_ended || (over && !news_since_ && place != told_)) news_since_ = tick.now;
    const bool is_left_alone = tick.is_on_push_lap() && !tick.has_finished();
    if (news_since_ && is_left_alone) news_since_ = tick.now;
    if (!best || place < 1 || !news_since_ || tick.now - *news_since_ < settled_s) return;
    news_since_.reset();
    // Noted when the line is offered: after the end, only a place other than this one sets the
    // clock again.
    told_ = place;
    coaching::CoachingMessage line = Radio::place_line(tick, "radio.position_now", place);
    line.trigger = coaching::Trigger::race_finish;  // he may be in the pits
    lines.add(std::move(line));
}

}
