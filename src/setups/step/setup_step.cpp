#include "setups/step/setup_step.h"

#include "driving/coaching_state.h"
#include "driving/laps/lap_result.h"
#include "settings/settings.h"
#include "setups/exporter/workbench.h"
#include "setups/step/step_state.h"

namespace setups {

using telemetry::FrameTick;
using telemetry::GameSessionStatus;
using telemetry::TelemetryData;

namespace {

names::GameKind game_of(const FrameTick& tick) {
    return names::game_id_from_str(tick.settings->telemetry.selected_game).value_or(tick.game);
}

bool names_car_and_track(const TelemetryData& frame) {
    const auto is_known = [](const std::string& name) { return !name.empty() && name != "Unknown"; };
    return is_known(frame.car) && is_known(frame.track);
}

bool is_in(const Seat& seat, const FrameTick& tick) {
    const TelemetryData& frame = *tick.frame;
    return seat.car == frame.car && seat.track == frame.track && seat.layout == frame.track_layout
           && seat.game == game_of(tick);
}

// Not in a pause, a replay or the menus, and not somebody else's car.
bool is_own_driving(const FrameTick& tick) {
    const GameSessionStatus status = tick.frame->game_session_status;
    return !tick.spectator && (status == GameSessionStatus::Active || status == GameSessionStatus::Unknown);
}

void take_seat(StepState& state, const FrameTick& tick) {
    const TelemetryData& frame = *tick.frame;
    const Seat seat = seat_of(game_of(tick), frame.car, frame.track, frame.track_layout, frame.vehicle_class);
    setup_log.info("[SETUP] Initializing recommender for {}/{} in telemetry loop", seat.car, seat.track_key);
    rules::Car& car = state.car.emplace(seat, state.parts.texts).aggregator.car;
    car.game = seat.game;
    car.name = seat.car;
    car.car_class = names::car_class(seat.game, seat.car, seat.vehicle_class);
    state.parts.findings.set(std::nullopt);
    state.parts.exporter.post(
        {.name = "prepare", .subject = "the car", .work = [seat](Workbench& bench) { bench.prepare(seat); }});
}

void take_over_what_was_prepared(StepState& state) {
    Seated& car = *state.car;
    const auto prepared = state.parts.exporter.prepared();
    if (prepared == car.prepared || prepared->seat != car.seat) return;
    car.prepared = prepared;
    car.aggregator.car.limits = prepared->limits;
    car.aggregator.car.pressure_window = prepared->pressure_window;
    car.aggregator.car.levers = prepared->levers;
    if (car.seat.game == names::GameKind::ACC && prepared->setup.values.filled)
        car.collector.bump_stops.offer(
            evidence::bump_stop_window_of(car.seat.car, prepared->setup.values.bump_stop_range_mm, false),
            car.seat.car);
}

void run(StepState& state, const FrameTick& tick) {
    const TelemetryData& frame = *tick.frame;
    if (tick.tick % sample_every != 0 || !is_own_driving(tick) || !names_car_and_track(frame)) return;
    if (!state.car || !is_in(state.car->seat, tick)) take_seat(state, tick);
    take_over_what_was_prepared(state);
    if (frame.lap_number <= 0 || !(frame.speed > 10) || state.data_stands_still) return;
    take_sample(state, tick);
    std::ignore = analyse(state, tick);
}

void collect_evidence(StepState& state, const FrameTick& tick) {
    state.data_stands_still = false;
    if (!state.car || !is_own_driving(tick) || !is_in(state.car->seat, tick)) return;
    Seated& car = *state.car;
    car.collector.see(*tick.frame, car.seat.game, tick.now);
    if (const auto& limits = car.collector.bottoming_limits();
        std::exchange(state.published_limits, limits) != limits)
        state.parts.coaching_state.bottoming_limits.set(limits);
    if (const auto levels = car.electronics.step(*tick.frame, tick.now))
        state.writes.add([seat = car.seat, levels = *levels](database::Database& db) {
            evidence::save_dialled_in(db, seat, levels);
        });
}

// False: the store is busy.
bool write_what_waits(StepState& state) {
    if (state.writes.is_empty()) return true;
    auto store = driving::try_lock_database(state.parts.store);
    if (store) state.writes.flush(*store);
    return state.writes.is_empty();
}

void reset_session(StepState& state) {
    state.parts.findings.set(std::nullopt);
    if (!state.car) return;
    state.car->collector.new_session();
    state.car->aggregator.new_session();
    state.car->kerbs_before_lap = {};
}

KerbStrikes strikes_since(driving::KerbFigures before, const driving::KerbFigures& now) {
    if (before.stint != now.stint || before.samples > now.samples) before = {};
    const std::uint32_t samples = now.samples - before.samples;
    const auto total = [](const driving::KerbFigures& kerbs) {
        return static_cast<float>(kerbs.samples) * kerbs.mean_severity;
    };
    return {samples, (total(now) - total(before)) / static_cast<float>(std::max(samples, 1U)),
            now.peak_severity};
}

}

SetupStep::SetupStep(const StepParts& parts) : state_(std::make_unique<StepState>(parts)) {}
SetupStep::~SetupStep() = default;

telemetry::Step SetupStep::step() {
    StepState& state = *state_;
    return {.tick = [&state](Instant) { write_what_waits(state); },
            .frame = [&state](const FrameTick& tick) { run(state, tick); },
            .frozen = [&state](const FrameTick&) { state.data_stands_still = true; },
            .finish_session = [&state] { return write_what_waits(state); },
            .reset =
                [&state](telemetry::SessionBreak) {
                    reset_session(state);
                    return true;
                }};
}

telemetry::Step SetupStep::evidence_step() {
    return {.frame = [&state = *state_](const FrameTick& tick) { collect_evidence(state, tick); }};
}

void SetupStep::lap_written(const driving::LapResult& lap, database::Database& db) {
    StepState& state = *state_;
    if (!state.car || state.car->seat.car != lap.frame->car || state.car->seat.track != lap.frame->track)
        return;
    Seated& car = *state.car;
    const auto driving = state.parts.coaching_state.driving.get();
    const LapObservation seen{
        .at_line = *lap.frame,
        .evidence = car.collector.finish_lap(),
        .corner_speeds = driving->for_the_setup.corner_speeds,
        .steering_response_delay_ms = driving->steering_response.delay_ms,
        .kerbs = strikes_since(std::exchange(car.kerbs_before_lap, driving->kerbs), driving->kerbs),
        .fuel_used = lap.fuel_used};
    const bool is_representative =
        lap.notes.is_valid && lap.driven.start_speed >= 50 && lap.driven.lap_time <= 2 * lap.pace;
    if (!is_representative || lap.session == 0) return;
    state.history.add_lap(db, car.seat, lap.session, seen);
    attach_session_outcome(db, car.seat, lap.session);
}

}
