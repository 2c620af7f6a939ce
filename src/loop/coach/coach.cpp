#include "loop/coach/coach.h"

#include "base/log.h"
#include "base/sentences.h"
#include "coaching/levels.h"
#include "coaching/queue/flashback.h"
#include "coaching/trigger.h"
#include "driving/coaching_state.h"
#include "loop/overlay_layout.h"
#include "settings/settings.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/loop_stage.h"

#include <algorithm>
#include <utility>

namespace loop {

using coaching::CoachingMessage;
using coaching::MessageQueue;
using coaching::Priority;
using coaching::Trigger;
using telemetry::FrameTick;
using telemetry::LapPhase;
using telemetry::PhaseChange;
using telemetry::SessionBreak;
using telemetry::TelemetryData;

namespace {

// "You finished 12th of 20." and how to take it.
std::string result_text(const Texts& texts, const RaceFinish::Result& result) {
    const NamedValue position{"p", std::to_string(result.position)};
    const NamedValue in_class{"class", result.in_class ? texts.translate("racefinish.in_class") : ""};
    const auto place = [&]() -> std::string {
        if (result.added_s)
            return texts.translate("racefinish.seconds_to_add",
                                   {position, in_class, {"secs", *result.added_s}});
        if (result.position == 1)
            return texts.translate(result.in_class ? "racefinish.p1_class" : "racefinish.p1");
        if (result.position <= 3)
            return texts.translate(fmt::format("racefinish.p{}", result.position), {in_class});
        const bool is_last = result.position == result.field;
        if (result.position <= 5 && !is_last) return texts.translate("racefinish.top5", {position, in_class});
        if (result.position <= 10 && !is_last)
            return texts.translate("racefinish.top10", {position, in_class});
        if (result.field < 1) return texts.translate("racefinish.plain", {position, in_class});
        return texts.translate("racefinish.of_total",
                               {position, {"t", std::to_string(result.field)}, in_class});
    }();
    const auto closing = [&]() -> std::string {
        if (result.best_lap_ms)
            return texts.translate("racefinish.best_lap", {{"bl", lap_time_text(*result.best_lap_ms)}});
        if (result.added_s) return {};
        if (result.position == 1) return texts.translate("racefinish.closer_win");
        if (result.position <= 3) return texts.translate("racefinish.closer_podium");
        return texts.translate(result.position <= 10 ? "racefinish.closer_points"
                                                     : "racefinish.closer_tough");
    }();
    return place + closing;
}

bool is_trained(const std::optional<driving::TrainingPlan>& plan, const settings::CoachingConfig& config) {
    return plan && !plan->focus.empty()
           && coaching::coaching_level_category_allowed(config, 5, "level5_training");
}

// He begins with what the last session has shown, and one aim is enough.
bool is_opened_by_corner_coach(const MessageQueue& queue) { return queue.segment_loop.foci > 0; }

std::string_view session_name(const TelemetryData& frame) {
    using enum telemetry::SessionKind;
    const auto kind = frame.session.kind();
    if (!kind) return "Unknown";
    return *kind == race ? "Race" : *kind == practice ? "Practice" : "Qualifying";
}

}

// ---- every tick -------------------------------------------------------------------------------------------

void Coach::serve(const settings::Config& config, LapPhase phase, double session_seconds, Instant now) {
    now_ = session_seconds;
    auto queue = parts_.queue.try_lock();
    if (!queue) return;
    run_pending(*queue);
    offer_mental_line(*queue, config.coaching);
    queue->next_message(now_);
    if (config.telemetry.spectator_mode) {
        queue->clear();
        stop_if_asked(*queue);
    } else {
        hand_line_to_voice(*queue, config.audio.voice_pack, now);
        prepare_speech(*queue, config.audio.voice_pack);
    }
    watch_voice(*queue, phase, now);
    if (auto rows = queue->take_unspoken_rows(); !rows.empty() && parts_.reopen_rows)
        parts_.reopen_rows(std::move(rows));
}

void Coach::with_queue(std::function<void(MessageQueue&)> work) {
    pending_.push_back(std::move(work));
    if (auto queue = parts_.queue.try_lock()) run_pending(*queue);
}

void Coach::run_pending(MessageQueue& queue) {
    for (const auto& work : std::exchange(pending_, {})) work(queue);
}

void Coach::offer_mental_line(MessageQueue& queue, const settings::CoachingConfig& config) {
    const coaching::MentalState state = parts_.coaching_state.state_of_mind;
    queue.modes.set_state_of_mind(state);
    const std::string key = mental_lines_.step(state, now_);
    if (key.empty() || !coaching::coaching_level_category_allowed(config, 5, "mental_coaching")) return;
    const bool taken = queue.push({.key = key,
                                   .priority = Priority::medium,
                                   .expiry_s = 8,
                                   .trigger = key.starts_with("mental.tilt") ? Trigger::tilt : Trigger::none,
                                   .category = "mental_coaching"},
                                  now_);
    if (taken) mental_lines_.accepted(key);
}

void Coach::hand_line_to_voice(MessageQueue& queue, const std::string& voice, Instant now) {
    const std::string key = queue.current_key();
    auto line = coaching::hand_over(queue, voice);
    stop_if_asked(queue);  // first: a critical line whose sound is ready would cut itself
    if (!line) return;
    mark(parts_.profiler, telemetry::LoopStage::tts_dispatch);
    mental_lines_.handed_over(key, now_);
    watchdog_.line_handed_over(now);
    parts_.speak(std::move(*line));
}

void Coach::stop_if_asked(MessageQueue& queue) {
    if (queue.take_interrupt() && parts_.stop_playback) parts_.stop_playback();
}

void Coach::prepare_speech(MessageQueue& queue, const std::string& voice) {
    if (!parts_.prepare_speech) return;
    if (auto line = coaching::next_presynthesis_line(queue, voice)) parts_.prepare_speech(std::move(*line));
}

void Coach::watch_voice(MessageQueue& queue, LapPhase phase, Instant now) {
    const auto stuck = watchdog_.step(queue.lines_waiting() > 0, phase, queue.voice->last_sound, now);
    if (!stuck) return;
    const std::string text =
        fmt::format("TTS WATCHDOG: messages queued for {}s, no audio in {}s, flushing {} stale message(s)",
                    stuck->waited_s, stuck->silent_s, queue.lines_waiting());
    log_info("[TTS_WATCHDOG] {}", text);
    parts_.log.error(text);
    queue.clear();
    queue.voice->line_in_flight = false;
}

void Coach::apply(const settings::CoachingConfig& config) {
    log_info("[COACHING] Config reloaded (enabled={}, cooldown_mult={})", config.enabled,
             coaching::cooldown_factor(coaching::coaching_tier(config)));
    with_queue([config](MessageQueue& queue) {
        queue.apply_settings(config);
        if (!config.enabled) queue.clear();
    });
}

void Coach::see(const FrameTick& tick) {
    parts_.queue.try_with(
        [&](MessageQueue& queue) { queue.greeting_is_due = greeting_.holds_others_back(tick); });
}

// ---- the session ------------------------------------------------------------------------------------------

void Coach::react(Liveness::Change change, bool race_finish_announced) {
    if (change == Liveness::Change::none) return;
    if (change == Liveness::Change::paused) {
        with_queue([](MessageQueue& queue) { queue.set_paused(); });
        log_info(
            "[COACHING] Session paused - cleared transient messages (cooldowns preserved for smooth resume)");
        return;
    }
    with_queue([race_finish_announced](MessageQueue& queue) {
        queue.clear();
        queue.reopen_after_session(race_finish_announced, "session left live");
        queue.reset_cooldowns();
    });
    log_info("[COACHING] Session ended (menu/inactive/replay) - cleared message queue and reset cooldowns");
}

void Coach::close(bool result_pending) {
    with_queue([result_pending](MessageQueue& queue) {
        if (result_pending) queue.clear();  // afterwards that would silence the result itself
        queue.close_after_session();
    });
}

void Coach::reopen() {
    with_queue([](MessageQueue& queue) { queue.reopen(); });
}

void Coach::announce(const RaceFinish::Result& result) {
    CoachingMessage line{.priority = Priority::high,
                         .expiry_s = 10,
                         .trigger = Trigger::race_finish,
                         .category = "race_result",
                         .text = result_text(parts_.texts, result),
                         .standalone = true};
    with_queue([this, line = std::move(line)](MessageQueue& queue) {
        queue.reopen();  // for this one line
        queue.push(line, now_);
        queue.close_after_session();
    });
}

void Coach::reset(SessionBreak why) {
    mental_lines_.reset();
    greeting_.reset(why);
    is_to_go_out_ = plan_is_due_ = false;
    with_queue([](MessageQueue& queue) {
        queue.greeting_is_due = false;  // the next frame tells
        queue.clear();
        queue.reset_cooldowns();
        queue.reopen();
    });
    if (why == SessionBreak::disconnected) say_parting_words();
}

// On the next tick, when the clock of the queue has begun anew.
void Coach::say_parting_words() {
    pending_.push_back([this, words = parts_.coaching_state.parting_words.get()](MessageQueue& queue) {
        queue.situation.race = queue.situation.race_or_qualifying = false;
        for (const CoachingMessage& line : *words) queue.push(line, now_);
    });
}

void Coach::follow(const FrameTick& tick, const RaceFinish& race) {
    if (tick.events.flashback && !tick.spectator) with_queue(coaching::take_back_mishaps);
    if (const PhaseChange& phase = tick.events.phase; phase.changed()) {
        if (!tick.spectator) log_phase(tick, phase);
        react_to_phase(tick, phase, race);
    }
    const bool sets_off = is_to_go_out_ && tick.frame->speed > 5 && !tick.spectator;
    if (sets_off) {
        is_to_go_out_ = false;
        plan_is_due_ = !tick.frame->session.is_race();
    }
    if (plan_is_due_ && !tick.frame->is_in_pit && !tick.frame->is_in_pit_lane) say_training_plan(tick);
    const auto driver = parts_.coaching_state.session_context.get();
    open_session({.tick = tick, .driver = driver, .sets_off = sets_off, .can_be_heard = can_be_heard(tick)});
}

// Asked only as long as there is something to open the session with
bool Coach::can_be_heard(const FrameTick& tick) const {
    if (greeting_.is_said() || tick.spectator) return false;
    const bool wants_to_hear = tick.settings->audio.enabled;  // else he reads it
    return !wants_to_hear || !parts_.can_speak || parts_.can_speak();
}

void Coach::open_session(const Greeting::Moment& moment) {
    const Greeting::Due due = greeting_.step(moment, now_);
    if (due == Greeting::Due::not_yet) return;
    // It remembers when it was given, so it may only be asked with the queue in hand.
    auto queue = parts_.queue.try_lock();
    if (!queue || (due == Greeting::Due::before_other_lines && queue->lines_waiting() == 0)) return;
    const bool has_an_aim =
        is_opened_by_corner_coach(*queue)
        || is_trained(*parts_.coaching_state.training_plan.get(), moment.tick.settings->coaching);
    const auto outcome = greeting_.say(*queue, moment, has_an_aim, now_);
    if (outcome == coaching::SessionIntro::Outcome::nothing_to_do && parts_.warn_no_features)
        parts_.warn_no_features();
}

void Coach::log_phase(const FrameTick& tick, const PhaseChange& phase) {
    const std::int32_t position = tick.frame->opponents.player_position;
    parts_.log.write("SESSION",
                     fmt::format("{} -> {} (Type: {}, Lap {}{})", name_of(phase.from), name_of(phase.to),
                                 session_name(*tick.frame), tick.frame->lap_number,
                                 position > 0 ? fmt::format(", P{}", position) : ""));
}

void Coach::react_to_phase(const FrameTick& tick, const PhaseChange& phase, const RaceFinish& race) {
    const bool over = phase.to == LapPhase::PostSession || race.is_announced();
    switch (phase.to) {
        case LapPhase::InLap:
        case LapPhase::PostSession:
            with_queue([over](MessageQueue& queue) {
                queue.clear();
                if (over) queue.close_after_session();
            });
            log_info("[SESSION] Session state {} - cleared coaching message queue", name_of(phase.to));
            if (phase.to == LapPhase::PostSession) return;
            if (phase.from == LapPhase::HotLap) return say_in_lap(tick, race);
            log_info("[SESSION] InLap from {} - suppressing pit entry message (not from HotLap)",
                     name_of(phase.from));
            return;
        case LapPhase::OutLap:
        case LapPhase::HotLap:
            with_queue([announced = race.is_announced(), reason = name_of(phase.to)](MessageQueue& queue) {
                queue.reopen_after_session(announced, reason);
            });
            is_to_go_out_ = phase.to == LapPhase::OutLap;
            return;
        default: return;
    }
}

void Coach::say_training_plan(const FrameTick& tick) {
    auto queue = parts_.queue.try_lock();
    if (!queue || queue->situation.in_pits) return;  // it has still to hear that the car is out
    plan_is_due_ = false;
    const auto plan = parts_.coaching_state.training_plan.get();
    if (is_opened_by_corner_coach(*queue)) return;
    if (!is_trained(*plan, tick.settings->coaching)) return;
    const auto& [id, session, focus, target_s] = **plan;
    const std::string this_one = fmt::format("{} {}", id, session);
    if (told_plan_ == this_one) return;
    log_info("[TRAINING] Pre-session message: session {}, {} focus areas", session, focus.size());
    const bool taken =
        queue->push({.key = "training.pre_session",
                     .values = {{"s", std::to_string(session)},
                                {"f", parts_.texts.translate("weakness.name." + focus.front().weakness)},
                                {"g", fmt::format("{:.2f}", target_s)}},
                     .priority = Priority::low,
                     .expiry_s = 12,
                     .category = "training"},
                    now_);
    if (taken) told_plan_ = this_one;
}

void Coach::say_in_lap(const FrameTick& tick, const RaceFinish& race) {
    if (!tick.settings->coaching.enabled) return;
    const TelemetryData& frame = *tick.frame;
    const bool in_race = race.was_in_race() || frame.session.is_race();
    if (in_race && frame.is_finished()) {
        log_info("[SESSION] InLap during race end - suppressing pit entry message (finish_status={})",
                 frame.finish_status);
        return;
    }
    with_queue([this, in_race](MessageQueue& queue) {
        queue.push({.key = in_race ? "session.inlap_race" : "session.inlap_practice",
                    .priority = Priority::low,
                    .expiry_s = 5,
                    .category = "in_lap"},
                   now_);
    });
    log_info("[SESSION] In lap - {} message (was_in_race={}, is_race={})",
             in_race ? "race pit" : "practice cooldown", race.was_in_race(), frame.session.is_race());
}

}
