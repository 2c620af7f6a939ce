/*
 * Turns each telemetry frame into a Tick and passes it through a fixed row of stages that share
 * DrivingState. First come the change of track and the rows for session and lap, then the
 * position, the driving analyses, the finished laps, the race, and last the messages. No stage
 * waits for the store: writes are queued in state.writes and finished laps in state.finished until
 * a later tick gets the handle. The session hooks work on the same state and answer false when
 * something was busy, so that they can be called again.
 */
#include "driving/driving_step.h"

#include "base/log.h"
#include "driving/corners/learned_corners.h"
#include "driving/corners/live_corners.h"
#include "driving/laps/lap_rows.h"
#include "driving/laps/laps_to_go.h"
#include "driving/laps/write_lap.h"
#include "driving/queue_context.h"
#include "driving/reference/read_references.h"
#include "driving/sessions/session_review.h"
#include "driving/sessions/session_rows.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/loop_stage.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace driving {

using telemetry::LapPhase;
using telemetry::LoopStage;
using telemetry::PacketStatus;
using telemetry::TelemetryData;

namespace {

// What a stage answers: end_tick skips the stages after it, for this tick only.
enum class Next : std::uint8_t { go_on, end_tick };

// False: somebody holds one of them, and the next tick tries again.
bool begin_records_anew(DrivingState& state) {
    if (state.resets.are_done()) return true;
    // The write owns its list of analyzers, because it runs later, when a stage or hook has the
    // store in hand.
    state.writes.add([analyzers = state.resets.work_off(state.parts.records)](database::Database& db) {
        if (const auto done = record_analyzer_resets(db, analyzers); !done)
            log_info("[SESSION_RESET] could not record the reset tally: {}", done.error().text);
    });
    return state.resets.are_done();
}

// ---- the stages, in their order ---------------------------------------------------------------------------

// Another track, car or game: nothing is done for it before all that belonged to the old one is gone.
Next follow_context(DrivingState& state, Tick& tick) {
    // Ending the tick here keeps the later stages from mixing records of the old track, car or
    // session with frames of the new one.
    if (!begin_records_anew(state)) return Next::end_tick;
    load_corners(state, tick);
    // The tick was made before load_corners ran, so it has to be given the corners anew.
    tick.corners = state.live_track.corners;
    return Next::go_on;
}

// Asks for the store only when there is work for it: a row is missing, writes are queued, or the
// references do not fit the wetness of the track. An empty references_are_wet equals neither true
// nor false, so resetting it is enough to have them read again. While settle is open no new
// session or lap row is begun.
Next keep_session_and_lap(DrivingState& state, Tick& tick) {
    follow_game_session(state, tick);
    const bool needs_rows = !tick.loop.settle->is_open() && (!state.session || !state.lap);
    if (!needs_rows && state.writes.is_empty() && state.references_are_wet == tick.wet) return Next::go_on;
    if (auto store = free_store(state.parts.store)) {
        // The queued writes go first, as they belong to what was there before a new session or lap
        // is opened.
        state.writes.work_off(*store);
        if (needs_rows && !state.session) open_session(state, tick, *store);
        // Looks at the session again, so that a session opened just above gets its lap in the same
        // tick, and no lap is opened without one.
        if (needs_rows && state.session && !state.lap) open_lap(state, tick, *store);
        if (state.session) read_references(state, tick, *store);
    }
    return Next::go_on;
}

Next watch_position(DrivingState& state, Tick& tick) {
    watch_for_teleport(state, tick);
    return Next::go_on;
}

void follow_brake(DrivingState& state, const Tick& tick) {
    state.brake.step(tick.frame, tick.now);
    if (!state.lap || (!state.brake.pressed && !state.brake.released)) return;
    // Lap id and pedal are copied into the write. By the time it runs, state.lap may be another
    // lap and the pedal will have been stepped further.
    state.writes.add([lap = state.lap->id, brake = state.brake](database::Database& db) {
        if (brake.pressed) insert_brake_point(db, lap, *brake.pressed);
        if (brake.released) insert_brake_release_point(db, lap, *brake.released);
    });
}

void follow_line(Tick& tick) {
    const auto& line = tick.references.trace;
    // Without a reference trace the tick keeps its defaults for curvature and offset.
    if (!line) return;
    const float here = tick.frame.distance;
    tick.curvature = line->curvature_at(here);
    tick.sharpest_ahead = line->sharpest_ahead(here, 150);
    if (const auto& car = tick.frame.player_world_position)
        tick.line_offset = line->lateral_offset(*car, here);
}

coaching::TechniqueMoment technique_moment(const Tick& tick) {
    const TelemetryData& frame = tick.frame;
    // A game that does not tell its traction control gives an empty value, so that a plain 0 in
    // the frame is not taken for a reading.
    return {.time = frame.timestamp,
            .distance = frame.distance,
            .lap = frame.lap_number,
            .gear = frame.gear,
            .tc = tick.tells_tc ? std::optional(frame.tc) : std::nullopt,
            .corner = tick.in_corner ? std::optional(tick.in_corner->corner_number) : std::nullopt};
}

void watch_arrival(DrivingState& state, Tick& tick) {
    if (!tick.analysis_enabled) return;
    // With the automatic setting off, the throttle is still stepped, but as if the packets arrived
    // steadily.
    const auto arrival = tick.coaching.auto_throttle_performance ? tick.loop.arrival : PacketStatus::Stable;
    const auto change = state.throttle.step(arrival, tick.at);
    if (!change) return;
    // make_tick stored the level from before this step; the analyses that follow in this tick are
    // to see the new one.
    tick.throttle_level = state.throttle.level();
    coaching_throttle_changed.emit(state.parts.emit, *change);
}

// The order matters: what the follow functions put into the tick has to be there before the
// analyses read it. technique_moment reads tick.in_corner, so it comes after follow_corners, and
// begin_tick comes before analyse.
Next analyse_driving(DrivingState& state, Tick& tick) {
    watch_arrival(state, tick);
    follow_brake(state, tick);
    follow_corners(state, tick);
    follow_line(tick);
    state.technique.begin_tick(technique_moment(tick));
    state.held_back.see(tick);
    follow_sectors(state, tick);
    follow_lap(state, tick);
    analyse(Place::on_track, analyses, state.parts.records, tick, state.lines);
    state.focus.observe(tick);
    return Next::go_on;
}

// Needs at least one lap in state.finished; both callers check that. Takes the oldest, so laps
// reach the store in the order they were driven.
LapResult write_next_lap(DrivingState& state, database::Database& store) {
    LapResult lap = std::move(state.finished.front());
    state.finished.pop_front();
    write_lap(store, lap);
    state.history.lap_done(store, lap, state.parts.texts, state.lines);
    promote_best(store, lap);
    // The lap may have become the new best, so keep_session_and_lap is made to read the references
    // again on a later tick.
    state.references_are_wet.reset();
    // There is room for one untold lap: if two are written before the queue is free, the second
    // replaces the first.
    state.untold_lap = LapPace{.time = lap.driven.lap_time, .is_clean = lap.is_clean};
    if (lap.best_before) state.untold_lap->best = lap.best_before->best_lap_time;
    return lap;
}

// With the store held by somebody else a lap waits, whole, for a later tick.
Next complete_laps(DrivingState& state, Tick& tick) {
    auto store = free_store(state.parts.store);
    if (!store) {
        // The stage is due only when a lap is waiting, so front() is valid. The exchange sets the
        // flag and logs once for this lap, not on every tick that it waits.
        LapResult& lap = state.finished.front();
        if (!std::exchange(lap.is_deferred, true))
            log_info("[LAP] DB locked at completion for lid {} - deferring write", lap.row.id);
        return Next::go_on;
    }
    state.writes.work_off(*store);  // the lap's sectors
    while (!state.finished.empty()) {
        LapResult lap = write_next_lap(state, *store);
        learn_corners(state, tick, lap, *store);
        // The analyses reach the finished lap through this pointer to a local variable. It has to
        // be cleared before the lap is moved into last_lap and goes out of scope.
        tick.lap = &lap;
        analyse(Place::lap_end, analyses, state.parts.records, tick, state.lines);
        end_lap(analyses, state.parts.records, tick, state.lines);
        tick.lap = nullptr;
        state.focus.lap_done(lap);
        state.last_lap = std::move(lap);
    }
    return Next::go_on;
}

Next analyse_race(DrivingState& state, Tick& tick) {
    // Stands behind complete_laps in the table, so when a lap ends, these analyses run after those
    // of the lap's end.
    analyse(Place::after_laps, analyses, state.parts.records, tick, state.lines);
    return Next::go_on;
}

Next speak(DrivingState& state, Tick& tick) {
    // If the queue is held by somebody else, nothing in here runs, and the two values copied from
    // it stay as they were. make_tick reads those copies, so what the queue says now shows in the
    // next tick.
    state.parts.queue.try_with([&](coaching::MessageQueue& queue) {
        tell_queue(queue, state, tick);
        state.lines.offer(queue, state.parts.records, tick);
        state.asked_to_save_at = queue.energy_line_at;
        state.surface = queue.modes.surface.value_or(coaching::TrackSurface::dry);
    });
    return Next::go_on;
}

struct Stage {
    LoopStage name;  // for the profiler
    Next (*run)(DrivingState&, Tick&);
    // A stage without a condition of its own runs on every tick that gets as far.
    bool (*is_due)(const DrivingState&) = [](const DrivingState&) { return true; };
};
// The order of the entries is the order of the work. The size has to match them: with an entry too
// few, the last run would be a null pointer.
constexpr std::array<Stage, 7> stages{{{LoopStage::corner_detection, follow_context},
                                       {LoopStage::db_lap_write, keep_session_and_lap},
                                       {LoopStage::section_tracking, watch_position},
                                       {LoopStage::coaching_analysis, analyse_driving},
                                       {LoopStage::lap_completion, complete_laps,
                                        [](const DrivingState& state) { return !state.finished.empty(); }},
                                       {LoopStage::opponent_update, analyse_race},
                                       {LoopStage::coaching_dispatch, speak}}};

// Another track, car or game: what was remembered says nothing about it.
void begin_anew(DrivingState& state) {
    abandon_lap(state, "a change of track or car");
    lose_place(state);
    // The context has already been stepped, so this is the length of the new track.
    state.pace = PaceReference(state.context.track.known_length());
    state.fuel = {};
    state.own_pits = {};
    state.live_track = {};
    state.technique = {};
    state.references_are_wet.reset();
    // The old corners go at once; the flag below asks for those of the new track, which
    // follow_context gets once the resets are done.
    install_corners(state, {});
    state.corners_wanted = true;
    // Only begins the resets. follow_context works them off and ends each tick early until none is
    // left.
    state.resets.begin(analyses, BelongsTo::track);
}

// ---- the tick ---------------------------------------------------------------------------------------------

// A frame that a game has torn apart while writing it
bool is_readable(const TelemetryData& frame) {
    // An infinite or NaN value fails here. A missing normalized position counts as 0 and passes.
    return std::isfinite(frame.distance) && std::isfinite(frame.speed) && std::isfinite(frame.timestamp)
           && std::isfinite(frame.normalized_position.value_or(0)) && frame.lap_number >= 0;
}

bool tells_tc(names::GameKind game) {
    using enum names::GameKind;
    return game == ACC || game == ACEvo || game == RaceRoom || game == LMU || game == AMS2;
}

// Not a mere conversion: it steps standings, pits and impacts and counts the tick, so it may run
// only once for a frame.
Tick make_tick(DrivingState& state, const telemetry::FrameTick& loop, names::GameKind game) {
    const TelemetryData& frame = *loop.frame;
    const std::uint8_t type = frame.session.session_type.value_or(0);
    Tick tick{.loop = loop,
              .frame = frame,
              .coaching = loop.settings->coaching,
              .texts = state.parts.texts,
              .track = state.context.track,
              .references = state.live_track.references,
              .brake = state.brake,
              .rows = state.parts.rows,
              .writes = state.writes,
              .technique = state.technique,
              .standings = state.standings.step(frame, state.context.track.length_m, loop.session_seconds),
              .game = game,
              .phase = loop.phase,
              .at = loop.now,
              .now = loop.session_seconds,
              .number = state.ticks++,
              .throttle_level = state.throttle.level(),
              .tier = coaching::coaching_tier(loop.settings->coaching),
              .surface = state.surface,
              .race = frame.session.counts_laps(),
              .qualifying =
                  type >= telemetry::session_type::qualifying && type <= telemetry::session_type::superpole,
              .wet = frame.is_wet(),
              .in_pits = frame.is_in_pit || frame.is_in_pit_lane,
              .tells_tc = tells_tc(game),
              .asked_to_save = state.asked_to_save_at
                               && coaching::age(*state.asked_to_save_at, loop.session_seconds) < 120,
              .analysis_enabled = loop.phase == LapPhase::HotLap};
    state.own_pits.step(frame);
    tick.own_pits = state.own_pits;
    state.impacts.step(frame, tick.now);
    tick.has_just_hit = state.impacts.has_just_hit(tick.now);
    tick.contact = state.impacts.last_contact(tick.now);
    tick.place = race_place(tick.standings);
    tick.pace = state.pace.driven();
    tick.fuel_per_lap = state.fuel.shown_per_lap();
    // Uses tick.pace, which therefore has to be set before.
    tick.laps_to_go = laps_to_go(frame, tick.pace);
    // The sign does not matter: a gap of -0.3 is close, one of 0.4 is not, and a missing one is
    // not either.
    const auto is_close = [](std::optional<float> gap) { return gap && std::fabs(*gap) < 0.4F; };
    tick.close_battle = (tick.race || !frame.session.session_type)
                        && (is_close(tick.standings.gap_to_ahead) || is_close(tick.standings.gap_to_behind));
    return tick;
}

}

void DrivingStep::run(const telemetry::FrameTick& frame) {
    // A frame that is skipped here leaves the whole state as it was.
    if (frame.spectator || !is_readable(*frame.frame)) return;
    // The game chosen in the settings goes before the one the frame names, which counts only if
    // the setting is no known name.
    const auto game = names::game_id_from_str(frame.settings->telemetry.selected_game).value_or(frame.game);
    // Has to come before make_tick, which takes track, references and pace from the state.
    if (state_.context.step(*frame.frame, game)) begin_anew(state_);
    state_.settings = frame.settings;
    Tick tick = make_tick(state_, frame, game);
    for (const Stage& stage : stages) {
        // Asked right before the stage, so a lap that an earlier stage has put into finished is
        // completed in the same tick.
        if (!stage.is_due(state_)) continue;
        telemetry::mark(state_.parts.profiler, stage.name);
        if (stage.run(state_, tick) == Next::end_tick) return;
    }
}

bool DrivingStep::finish_session() {
    auto store = free_store(state_.parts.store);
    if (!store) {
        log_info("[PERF] Session end: DB locked, will retry next frame");
        return false;
    }
    // Queued writes first, then the laps, and the review last, when all of them are stored. The
    // laps are only written here; the analyses for a lap's end do not run.
    state_.writes.work_off(*store);
    while (!state_.finished.empty()) write_next_lap(state_, *store);
    review_session(state_, *store);
    return true;
}

bool DrivingStep::begin_session() {
    // The flag keeps a repeated call from clearing everything and beginning the resets again. If
    // the first call returns false, the second goes straight to what is left of them, and the flag
    // falls once they are done.
    if (!std::exchange(state_.session_begins, true)) {
        state_.history.session_over();
        state_.standings = {};
        state_.impacts = {};
        state_.own_pits.new_session();
        state_.lines = {};
        state_.technique = {};
        state_.resets.begin(analyses, BelongsTo::session);
    }
    if (!begin_records_anew(state_)) return false;
    state_.focus = {};  // it goes by those records
    state_.parts.records.state_of_mind = coaching::MentalState::calm;
    state_.session_begins = false;
    return true;
}

bool DrivingStep::disconnect() {
    end_session(state_, "disconnect");
    state_.parts.records.parting_words.set(std::vector<coaching::CoachingMessage>());
    forget_lap(state_);
    state_.fork = {};
    // On false the caller asks again, and the steps above then run once more.
    return begin_session();
}

void DrivingStep::keep_rows() {
    // The ids are swapped out while the list is held, and the sessions are forgotten after it is
    // let go. If the list is busy, the ids stay in it for a later call.
    const auto take = [](std::vector<std::int64_t>& ids) { return std::exchange(ids, {}); };
    for (const std::int64_t id :
         state_.parts.rows.deleted_sessions.try_with(take).value_or(std::vector<std::int64_t>()))
        forget_session(state_, id);
    if (state_.writes.is_empty()) return;
    if (auto store = free_store(state_.parts.store)) state_.writes.work_off(*store);
}

}
