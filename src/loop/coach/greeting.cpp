#include "loop/coach/greeting.h"

#include "base/log.h"
#include "coaching/trigger.h"
#include "driving/sessions/driver_history.h"
#include "loop/coach/greeting_words.h"
#include "names/track_identity.h"
#include "settings/settings.h"
#include "telemetry/frame/session_codes.h"

#include <random>

namespace loop {

using coaching::MessageQueue;
using telemetry::SessionKind;

namespace {

// He has others around him: he has come back to his race, or the voice has come late.
bool races_already(const telemetry::TelemetryData& frame) {
    constexpr float at_speed = 50;           // km/h
    constexpr std::int32_t start_ms = 5000;  // he may have waited for the green flag to hear it
    const auto phase = frame.session.session_phase;
    const bool waits_for_green =
        phase >= telemetry::session_phase::starting && phase < telemetry::session_phase::running;
    return frame.session.is_race()
           && (frame.lap_number > 1
               || (!waits_for_green && frame.speed > at_speed && frame.current_lap_time_ms > start_ms));
}

}

Greeting::Due Greeting::step(const Moment& moment, double now) {
    const telemetry::TelemetryData& frame = *moment.tick.frame;
    const bool may_be_race = frame.session.kind().value_or(SessionKind::race) == SessionKind::race,
               in_pits = frame.is_in_pit || frame.is_in_pit_lane;
    // On the grid there is time for it, later there is none.
    is_due_ |= moment.sets_off || (may_be_race && !in_pits);
    if (moment.tick.spectator || is_said() || !moment.can_be_heard) return Due::not_yet;
    if (timer_.step(frame, now)) return Due::now;
    if (!knows(moment.driver)) return Due::not_yet;
    return is_due_ ? Due::now : Due::before_other_lines;
}

// What is known of the driver is read anew a moment after a session has begun; until then it is that of the
// last one.
bool Greeting::knows(const Driver& driver) const { return driver->has_value() && driver != greeted_; }

bool Greeting::holds_others_back(const telemetry::FrameTick& tick) {
    constexpr double patience_s = 6;
    if (!session_since_ || tick.now < *session_since_) session_since_ = tick.now;
    return !is_said() && !tick.spectator && tick.settings->coaching.enabled
           && tick.now - *session_since_ < patience_s;
}

void Greeting::reset(telemetry::SessionBreak why) {
    timer_.reset();
    is_due_ = false;
    session_since_.reset();
    if (why != telemetry::SessionBreak::disconnected) return;
    intro_ = {};
    introduced_in_.reset();
}

void Greeting::begin_anew(double now) {
    constexpr double same_start_s = 30;
    if (!is_said()) return;
    if (now - *intro_.done_at >= same_start_s)
        intro_ = {};
    else
        log_info("[SESSION_INTRO] Session change {:.0f}s after the intro, keeping it played",
                 now - *intro_.done_at);
}

coaching::SessionIntro::Outcome Greeting::say(MessageQueue& queue, const Moment& moment, bool has_an_aim,
                                              double now) {
    constexpr int sessions_that_say_it_all = 4;
    constexpr double remembered_s = 600;
    const telemetry::TelemetryData& frame = *moment.tick.frame;
    const auto without_intro = [&] {
        intro_.done_at = now;
        return coaching::SessionIntro::Outcome::already_done;
    };
    if (races_already(frame)) return without_intro();
    greet(queue, moment, has_an_aim, now);
    // After a crash in the first corner he needs no introduction.
    const std::pair session{frame.session.kind(), frame.track};
    const bool is_same = std::exchange(introduced_in_, session) == session,
               is_recent = now - std::exchange(introduced_at_, now) < remembered_s;
    if (is_same && is_recent) return without_intro();
    const auto& driver = *moment.driver;
    const bool knows_track = driver && driver->track_sessions > sessions_that_say_it_all;
    return intro_.offer(moment.tick.settings->coaching, queue, frame.session, knows_track, now);
}

void Greeting::greet(MessageQueue& queue, const Moment& moment, bool has_an_aim, double now) {
    const telemetry::TelemetryData& frame = *moment.tick.frame;
    const settings::Config& config = *moment.tick.settings;
    if (intro_.greeted || !knows(moment.driver) || !config.coaching.enabled) return;
    intro_.greeted = true;
    greeted_ = moment.driver;
    const driving::DriverSessionContext& driver = **moment.driver;
    // Who begins the same session once more has not come anew.
    const auto kind = frame.session.kind();
    const std::pair session{kind, driver.track};
    const bool is_same = std::exchange(said_in_, session) == session;
    if (is_same && driver.has_been_here) return;
    const bool is_lesson = kind.value_or(SessionKind::practice) == SessionKind::practice;
    std::string text = session_intro_line(
        *queue.texts, driver, names::resolve_track_alias(frame.track, frame.track_layout).display_name,
        config.audio.voice_pack, has_an_aim || !is_lesson, std::random_device()());
    if (text.empty()) return;
    // Nobody is told three times in an evening that he knows every stone here.
    if (driver.has_been_here && words_.find(text) != std::string::npos) return;
    words_ = text;
    log_info("[TEV_INTRO] Generated: {} - {}", name_of(driver.intro), text);
    queue.push({.priority = coaching::Priority::high,
                .expiry_s = 20,
                .trigger = coaching::Trigger::tev_intro,
                .category = "tev_intro",
                .text = std::move(text),
                .standalone = true},
               now);
}

}
