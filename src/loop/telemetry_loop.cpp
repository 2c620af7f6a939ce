#include "loop/telemetry_loop.h"

#include "base/log.h"
#include "base/record/json.h"
#include "loop/events.h"
#include "names/track_identity.h"
#include "settings/overlay_layouts.h"
#include "telemetry/frame/session_codes.h"

#include <cmath>
#include <utility>

namespace loop {

using namespace std::chrono_literals;
using telemetry::ActiveReader;
using telemetry::FrameTick;
using telemetry::GameSessionStatus;
using telemetry::LapPhase;
using telemetry::LoopStage;
using telemetry::PhaseChange;
using telemetry::TelemetryData;

namespace {

constexpr std::uint32_t samples_every = 30, pages_every = 61, mind_every = 6;  // ticks
constexpr std::uint32_t lost_after = 182;                                      // ticks without a frame

telemetry::FrameDivisors divisors_of(settings::PerformanceMode mode) {
    switch (mode) {
        case settings::PerformanceMode::full: return {1, 2, 2};
        case settings::PerformanceMode::balanced: return {1, 2, 4};
        case settings::PerformanceMode::efficiency: return {3, 4, 4};
        default: return {};
    }
}

bool is_driver_there(const FrameTick& tick) {
    const GameSessionStatus status = tick.frame->game_session_status;
    // At his car he hears of his setup, and a hello first.
    return status != GameSessionStatus::Replay
           && (status != GameSessionStatus::MenuOrInactive || tick.frame->signs.is_at_car);
}

bool is_disqualified(const FrameTick& tick) {
    return !tick.spectator && tick.frame->session.is_race()
           && tick.frame->penalty == telemetry::Penalty::disqualification;
}

float lap_position(const TelemetryData& frame, float lap_length) {
    return frame.distance > 0 && lap_length > 0 ? std::fmod(frame.distance, lap_length) / lap_length : 0;
}

}

TelemetryLoop::TelemetryLoop(LoopParts parts)
    : parts_(std::move(parts)),
      steps_(std::move(parts_.steps)),
      now_(parts_.clock.now()),
      session_started_(now_) {}

void TelemetryLoop::tick() {
    begin_tick();
    if (tick_ % samples_every == 0) {
        mark(LoopStage::flush_buffer);
        steps_.call_all(&Step::flush);
    }
    if (tick_ % pages_every == 0) setup_recommendations_refresh.emit(parts_.emit);
    mark(LoopStage::message_queue_update);
    with_coach(
        [&](Coach& coach) { coach.serve(*settings_, phase_, parts_.connection.session_seconds, now_); });
    steps_.call_all(&Step::tick, now_);
    if (keep_connection() == Next::end_tick) return;

    auto slot = parts_.connection.reader.try_lock();  // held until the frame has been worked on
    if (!slot) return note_busy_reader();
    mark(LoopStage::telemetry_read);
    if (!*slot) return;
    if (auto frame = telemetry::telemetry_read_frame(**slot, now_))
        on_frame(std::move(*frame), **slot);
    else
        on_no_frame(*slot);
}

void TelemetryLoop::begin_tick() {
    ++tick_;
    mark(LoopStage::loop_start);
    parts_.profiler.begin_tick();
    beat();
    now_ = parts_.clock.now();
    parts_.connection.session_seconds = seconds_between(session_started_, now_);
    const auto before = std::exchange(settings_, parts_.settings());
    if (before == settings_) return;
    if (!before || !same_record(before->coaching, settings_->coaching))
        with_coach([&](Coach& coach) { coach.apply(settings_->coaching); });
    follow_performance_mode();
}

void TelemetryLoop::follow_performance_mode() {
    const auto mode = settings_->system.performance_mode;
    if (std::exchange(performance_mode_, mode) == mode) return;
    divisors_ = divisors_of(mode);
    log_info("[PERFORMANCE] Mode: {} (overlay_divisor={}, input_trace_divisor={}, coaching_mult={})",
             name_of(mode), divisors_.overlays, divisors_.input_traces, divisors_.coaching);
}

// ---- a frame ----------------------------------------------------------------------------------------------

void TelemetryLoop::on_frame(TelemetryData frame, ActiveReader& reader) {
    no_frame_ticks_ = 0;
    parts_.silence.end();
    have_finished_.reset();
    const bool frozen = frozen_data_.step(frame);
    const telemetry::DriveEvents events =
        frozen ? story_.hang() : story_.step(frame, now_, settings_->telemetry.spectator_mode);
    phase_ = events.phase.to;
    if (!std::exchange(had_frame_, true)) greet_connection();
    FrameTick tick = make_tick(std::move(frame), events, reader);
    publish_frame(tick, reader);
    clear_pause_menu(tick.frame->game_session_status == GameSessionStatus::Paused);
    steps_.call(&Steps::haptics, &Step::frame, tick);
    steps_.call(&Steps::stream, &Step::frame, tick);
    if (tick_ % mind_every == 0) run(LoopStage::state_of_mind, &Steps::state_of_mind, tick);
    with_coach([&](Coach& coach) { coach.see(tick); });
    watch_packet_rate(tick);

    mark(LoopStage::session_state_update);
    const Liveness::Change liveness = liveness_.step(*tick.frame);
    with_coach([&](Coach& coach) { coach.react(liveness, race_finish_.is_announced()); });
    if (liveness == Liveness::Change::left_session) steps_.call_all(&Step::left_session, tick);
    if (tick_ % pages_every == 0) tell_connected(true, tick.frame->session.broadcasting_connected);
    run(LoopStage::setup_engineer, &Steps::setup, tick);
    run(LoopStage::overlay_broadcast, &Steps::overlays, tick);
    choose_layout(tick);
    if (frozen) return steps_.call_all(&Step::frozen, tick);
    steps_.call(&Steps::setup_evidence, &Step::frame, tick);
    follow_session(tick);
    if (is_driver_there(tick)) run(LoopStage::driving_processing, &Steps::driving, tick);
}

// Some games fall silent in a pause, others go on telling of the car behind their menu, or do both in turn
// when he watches a replay from there.
void TelemetryLoop::clear_pause_menu(bool is_open) {
    if (std::exchange(pause_menu_is_open_, is_open) == is_open) return;
    is_open ? parts_.windows.hide_all() : parts_.windows.restore_after_pause();
}

void TelemetryLoop::greet_connection() {
    layout_ = OverlayLayout();
    parts_.windows.layout_ready(false);
    log_info("[CONNECTION] First telemetry read - emitting connection-status-changed immediately");
    tell_connected(true);
    setup_recommendations_refresh.emit(parts_.emit);
    parts_.windows.restore();
    if (parts_.packet_monitor.try_with([](telemetry::PacketMonitor& monitor) { monitor.reset(); }))
        log_info("[PERFORMANCE] Monitor reset for new session");
}

FrameTick TelemetryLoop::make_tick(TelemetryData frame, const telemetry::DriveEvents& events,
                                   ActiveReader& reader) {
    if (frame.track != track_ || frame.track_layout != layout_name_) {
        track_ = frame.track;
        layout_name_ = frame.track_layout;
        lap_length_ = frame.circuit().known_length().value_or(0);
    }
    return {.frame = std::make_shared<const TelemetryData>(std::move(frame)),
            .settings = settings_,
            .game = reader.game,
            .game_name = reader.reader->game_name(),
            .phase = phase_,
            .events = events,
            .at = now_,
            .now = parts_.connection.session_seconds,
            .tick = tick_,
            .divisors = divisors_,
            .spectator = settings_->telemetry.spectator_mode};
}

void TelemetryLoop::publish_frame(const FrameTick& tick, ActiveReader& reader) {
    parts_.connection.last_frame.set({tick.frame, tick.now, tick.at});
    if (telemetry::SpectatorControls* controls = tick.spectator ? reader.reader->spectator() : nullptr)
        parts_.connection.spectator_state.set(controls->spectator_state());
    telemetry::DrivenCombination driven{tick.frame->track, tick.frame->car, tick.frame->track_layout};
    if (!driven.track.empty() && !driven.car.empty() && driven != *parts_.connection.last_driven.get())
        parts_.connection.last_driven.set(std::move(driven));
}

void TelemetryLoop::watch_packet_rate(FrameTick& tick) {
    auto monitor = parts_.packet_monitor.try_lock();
    if (!monitor) return;
    monitor->record(tick.at, lap_position(*tick.frame, lap_length_), tick.frame->session.is_raining());
    const telemetry::PerformanceSnapshot& snapshot = tick.arrival.emplace(monitor->snapshot());
    if (!monitor->tell(snapshot.status)) return;
    monitor.unlock();
    log_info("[PERFORMANCE] Status: {} (stability={:.1f}, rate={:.1f}Hz)", name_of(snapshot.status),
             snapshot.stability_score, snapshot.telemetry_rate_hz);
    performance_status_changed.emit(parts_.emit, {.status = snapshot.status,
                                                  .stability_score = snapshot.stability_score,
                                                  .telemetry_rate_hz = snapshot.telemetry_rate_hz,
                                                  .jitter_ms = snapshot.packet_jitter_ms});
}

void TelemetryLoop::choose_layout(const FrameTick& tick) {
    const auto request = layout_.step(*tick.frame, names::game(tick.game).can.session_kinds, tick.at);
    if (!request) return;
    const auto kind = request->kind ? std::optional(name_of(*request->kind)) : std::nullopt;
    parts_.windows.live_session(std::optional<std::string>(kind));
    const std::string key = settings::layout_key_for(*settings_, settings_->telemetry.selected_game, kind);
    if (settings_->ui.always_display_overlays || key == settings::active_layout_key(*settings_))
        parts_.windows.layout_ready(true);
    else
        parts_.windows.show_layout(key);
}

// ---- the session ------------------------------------------------------------------------------------------

void TelemetryLoop::follow_session(const FrameTick& tick) {
    const TelemetryData& frame = *tick.frame;
    caution_.step(frame);
    if (tick.events.session_begins) {
        race_finish_.reset();
        break_session(SessionBreak::new_session);
        with_coach([](Coach& coach) { coach.introduce_anew(); });
    }
    reset_session_while_pending();
    publish_phase(tick);

    const bool is_out = is_disqualified(tick);
    if (race_finish_.follow_disqualification(frame, is_out))
        with_coach([&](Coach& coach) { is_out ? coach.close(true) : coach.reopen(); });
    const RaceFinish::Decision finish = race_finish_.step(frame, tick.spectator, now_);
    with_coach([&](Coach& coach) { coach.follow(tick, race_finish_); });
    if (finish.coaching == RaceFinish::Coaching::closed)
        with_coach([&](Coach& coach) { coach.close(!race_finish_.is_announced()); });
    if (finish.announce) {
        if (settings_->coaching.enabled) with_coach([&](Coach& coach) { coach.announce(*finish.announce); });
        race_finish_.announced();
    }

    if (parts_.hot_lap_active)
        *parts_.hot_lap_active = tick.phase == LapPhase::HotLap && frame.speed > 5 && !tick.spectator;
}

void TelemetryLoop::break_session(SessionBreak why) {
    with_coach([&](Coach& coach) { coach.reset(why); });
    reset_pending_ = why;
    have_reset_.reset();
}

void TelemetryLoop::reset_session_while_pending() {
    if (!reset_pending_) return;
    if (!steps_.ask_all(have_reset_, &Step::reset, *reset_pending_)) return;
    log_info("[SESSION] Session-scoped analyzers reset for {}",
             *reset_pending_ == SessionBreak::new_session ? "new session" : "disconnect");
    reset_pending_.reset();
}

void TelemetryLoop::publish_phase(const FrameTick& tick) {
    const PhaseChange& phase = tick.events.phase;
    // A cut to another car in the picture is no way out of the pits.
    const bool goes_out = phase.into(LapPhase::PreSession) || phase.into(LapPhase::OutLap);
    if (tick.spectator ? !tick.events.session_begins : !goes_out) return;
    const SessionChange change{
        .session_phase = tick.frame->session.session_phase.value_or(telemetry::session_phase::running),
        .new_session = tick.spectator || phase.to != LapPhase::OutLap || tick.frame->lap_number < 2};
    session_changed.emit(parts_.emit, change);
    log_info("[SESSION] Emitted session-changed event for overlay reset (phase={}, new_session={})",
             change.session_phase, change.new_session);
    if (!settings_->ui.always_display_overlays) return;
    parts_.change_settings([](settings::Config& config) { config.ui.always_display_overlays = false; });
    log_info("[CONFIG] Auto-disabled positioning mode (session started)");
}

// ---- the connection ---------------------------------------------------------------------------------------

TelemetryLoop::Next TelemetryLoop::keep_connection() {
    mark(LoopStage::connection_check);
    std::optional<names::GameKind> connected;
    {
        const auto slot = parts_.connection.reader.try_lock();
        if (!slot) return Next::go_on;  // whoever holds the reader has one
        if (*slot) connected = (*slot)->game;
    }
    const auto before = std::exchange(game_, connected);
    // A command may put another game in its place between two ticks.
    const bool is_gone = !connected || (before && before != connected);
    if (is_gone && !reconnection_.is_disconnected()) clean_up_after_disconnect();
    if (is_gone) reset_session_while_pending();
    if (connected) {
        if (reconnection_.is_disconnected()) settle();  // connected by a command
        reconnection_.connected();
        return Next::go_on;
    }
    const auto game =
        names::game_id_from_str(settings_->telemetry.selected_game).value_or(names::GameKind::ACC);
    const auto attempt = reconnection_.step(game, settings_->telemetry.spectator_mode, now_);
    return attempt ? reconnect(*attempt, game) : Next::go_on;
}

void TelemetryLoop::settle() {
    story_.connected(settings_->telemetry.spectator_mode);
    steps_.call_all(&Step::connected, now_);
}

void TelemetryLoop::clean_up_after_disconnect() {
    mark(LoopStage::disconnect_cleanup);
    reconnection_.disconnected(now_);
    session_started_ = now_;
    parts_.connection.session_seconds = 0;
    had_frame_ = pause_menu_is_open_ = false;
    phase_ = LapPhase::PreSession;
    liveness_ = {};  // the menus of the next game end nothing
    race_finish_.reset();
    parts_.connection.last_frame.set(telemetry::LastFrame{});
    break_session(SessionBreak::disconnected);
    log_info("[DISCONNECTED] Disconnected from {}", settings_->telemetry.selected_game);
    mark(LoopStage::emit_connection_event);
    tell_connected(false);
    mark(LoopStage::disconnect_cleanup);
    parts_.connection.spectator_state.set(std::nullopt);
    parts_.windows.hide_all();
}

TelemetryLoop::Next TelemetryLoop::reconnect(const Reconnection::Attempt& attempt, names::GameKind game) {
    mark(LoopStage::connection_reconnect);
    const auto replacing = parts_.connection.replacing.try_lock();
    if (!replacing) {
        log_info("[RECONNECT] Manual game connect in flight, skipping this attempt");
        return Next::end_tick;
    }
    auto reader =
        parts_.connector.attempt(game, parts_.connection.options(settings_->telemetry), [this] { beat(); });
    mark(LoopStage::reconnect_post_process);
    now_ = parts_.clock.now();  // the attempt may have taken seconds
    const auto refusal = reader ? std::nullopt : std::optional(reader.error().kind);
    parts_.connection.note_attempt(refusal);
    parts_.connection.after_attempt(game, *settings_, refusal);
    if (!reader) {
        reconnection_.failed(attempt, reader.error().text());
        return Next::go_on;
    }
    const std::string name(reader->reader->game_name());
    if (!parts_.connection.reader.try_with([&](auto& slot) { slot = std::move(*reader); })) {
        log_info("[RECONNECT] Reader locked by frontend, deferring assignment to next cycle");
        return Next::end_tick;
    }
    settle();
    reconnection_.succeeded(attempt, name);
    mark(LoopStage::emit_connection_event);
    tell_connected(true);
    return Next::go_on;
}

void TelemetryLoop::on_no_frame(std::optional<ActiveReader>& slot) {
    if (slot->menu_context) steps_.call_all(&Step::in_menus, *slot->menu_context);
    ++no_frame_ticks_;
    const bool is_paused = parts_.silence.step(slot->game, slot->reader->is_paused(), now_);
    if (is_paused) story_.pause(now_);
    // Some load a session for a while, and then stand still until somebody drives.
    const bool was_there = had_frame_ || slot->has_lost_game;
    if (no_frame_ticks_ < lost_after || !was_there) return;
    if (!is_paused) return end_session(slot);
    if (no_frame_ticks_ != lost_after) return;
    log_info("[TELEMETRY] {} paused; keeping the session and its lap state", slot->reader->game_name());
    clear_pause_menu(true);
}

void TelemetryLoop::end_session(std::optional<ActiveReader>& slot) {
    if (!steps_.ask_all(have_finished_, &Step::finish_session)) return;  // again on the next tick
    const std::string name(slot->reader->game_name());
    if (slot->reader->is_in_menus()) {
        log_info(
            "[SETUP] CVX-5142: ACC left the session (status OFF); the next session re-exports its setup");
        steps_.call_all(&Step::left_through_menus);
    }
    parts_.connector.end(*std::exchange(slot, std::nullopt));
    had_frame_ = false;
    no_frame_ticks_ = 0;
    log_info(
        "[DISCONNECTED] {} disconnected (stale data detected) - clearing coaching state and resetting "
        "connection",
        name);
    tell_connected(false);
}

// ---- small things -----------------------------------------------------------------------------------------

void TelemetryLoop::tell_connected(bool connected, std::optional<bool> broadcasting) {
    connection_status_changed.emit(parts_.emit, {.connected = connected,
                                                 .game_id = settings_->telemetry.selected_game,
                                                 .broadcasting_connected = broadcasting});
}

void TelemetryLoop::note_busy_reader() {
    if (++busy_reader_ticks_ % 100 == 0)
        log_info("[TELEMETRY] Reader lock contention: {} skipped reads (frontend polling too fast?)",
                 busy_reader_ticks_);
}

void TelemetryLoop::beat() {
    if (parts_.heartbeat) ++*parts_.heartbeat;
}

void TelemetryLoop::run(LoopStage stage, StepRunner::Which step, const FrameTick& tick) {
    mark(stage);
    steps_.call(step, &Step::frame, tick);
}

}
