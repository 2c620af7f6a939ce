/*
 * Turns one telemetry frame into coaching work by sending a Tick through a fixed row of stages
 * that share one DrivingState. run() follows the car and track, builds the Tick, walks the stages
 * table and publishes a snapshot at the end; what an early stage puts into the Tick is read by
 * later ones. A timed lap goes into state.finished and leaves it through write_next_lap, called
 * from complete_laps or finish_session. The loop only tries for the database lock: when it is held
 * elsewhere, rows, queued writes and laps stay where they are for a later tick.
 */
#include "driving/step/driving_step.h"

#include "base/log.h"
#include "driving/analyses/gears/gear_learning.h"
#include "driving/analyses/strategy/decide_stop.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/corners/learned_corners.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/write_lap.h"
#include "driving/reference/read_references.h"
#include "driving/sessions/session_review.h"
#include "driving/step/lifetimes.h"
#include "driving/step/make_tick.h"
#include "driving/step/watch_arrival.h"
#include "settings/settings.h"
#include "telemetry/loop_stage.h"

#include <array>
#include <thread>

namespace driving {

using telemetry::FrameTick;
using telemetry::LoopStage;
using telemetry::SessionBreak;
using telemetry::TelemetryData;

namespace {

// ---- the stages, in their order ---------------------------------------------------------------------------

void load_corners(DrivingState& state, Tick& tick) {
    // One read goes through three ticks or more: corners_wanted starts it on the pool, later ticks
    // look for the answer, and a found list is installed. The loop never waits for it.
    PerTrack& track = state.track;
    const LiveContext& context = state.context;
    if (std::exchange(track.corners_wanted, false)) {
        const tracks::LiveTrack wanted{tick.game, context.track_name, context.layout, context.track.key};
        // The job gets its own copies of the source pointer and the wanted track, so it does not
        // look into the state while the loop changes it.
        track.corners_read.start(
            state.parts.pool, [sources = state.corner_sources, wanted] { return sources->choose(wanted); });
        return;
    }
    // Gear learning may describe the present corners better. That goes through show_corners, which
    // keeps the progress made on them, and not through install_corners, which clears it.
    if (auto* gears = state.analyses.get_if<GearLearning>())
        if (auto geared = gears->take_corners(tick)) show_corners(state, std::move(*geared));
    auto answer = track.corners_read.take();
    if (!answer || !*answer) return;
    std::optional<tracks::LiveCorners>& found = **answer;
    track.corners_wanted = !found;  // the store could not be read: ask again
    if (!found) return;
    track.pit_entry = found->pit_entry_m;
    install_corners(state, {context.track.key, std::move(found->corners), found->learned});
    // The tick was made before this stage ran and still holds the former list. Without this line
    // the later stages of the same tick would work with corners that are no longer installed.
    tick.corners = track.live.corners;
    carry_corner_history(tick, context.layout);
}

// Asks for a baseline only as long as no consumption per lap is known, and then only on ticks 30,
// 60, 90 and so on, so that a missing answer is not looked up on each frame.
void read_baseline_fuel(const BaselineFuel& baseline, FuelTracker& fuel, const Tick& tick) {
    constexpr std::uint32_t every = 30;  // ticks
    if (!baseline || tick.number % every != 0 || fuel.best_known().per_lap > 0) return;
    const auto litres = baseline(tick.game, tick.frame.car, tick.frame.track);
    if (!litres) return;
    fuel.set_baseline(*litres);
    tick.coaching_state.fuel.set(fuel);
}

// Takes over a finished reading first, then starts a new one if it is due. references_are_wet says
// for which weather the references were last asked; other functions reset it to have them read
// again.
void load_references(DrivingState& state, const Tick& tick) {
    PerTrack& track = state.track;
    read_baseline_fuel(state.parts.baseline_fuel, track.fuel, tick);
    // The last condition asks whether the marker holds a value, not whether the track is wet. An
    // answer that comes after a reset is taken and dropped, because it was read before the thing
    // that made it stale.
    if (auto answer = track.references_read.take(); answer && *answer && track.references_are_wet) {
        track.live.references = std::move(**answer);
        // Moved out by the exchange, so the stops are resumed once and do not travel along in the
        // published references or in the copy that the next reading starts from.
        if (const auto before = std::exchange(track.live.references.stops_before_restart, std::nullopt))
            track.own_pits.resume(*before);
        tick.coaching_state.live_track.set(track.live);
        if (const auto stored = track.live.references.consumption) {
            using enum FuelTracker::History;
            track.fuel.set_historical_consumption(stored->litres_per_lap,
                                                  stored->is_of_this_track ? this_track : other_tracks);
        }
        tick.coaching_state.fuel.set(track.fuel);
    }
    const auto session = state.session_id();
    // Nothing is read without a session, for a weather already asked for, or for an unknown car.
    // The last condition waits until the samples up to the last lap's mark are written, so that a
    // reading caused by that lap can find them.
    if (!session || track.references_are_wet == tick.wet || !is_known_car(tick.frame.car)
        || !state.parts.samples.has_written(track.last_lap_samples))
        return;
    // Set before the answer is there: otherwise each tick until then would start another reading.
    track.references_are_wet = tick.wet;
    const ReferencesFor driven{.session = *session,
                               .lap = tick.frame.lap_number,
                               .track = tick.track.key,
                               .layout = tick.frame.track_layout,
                               .lap_length_m = tick.track.known_length(),
                               .car = tick.frame.car,
                               .session_type = tick.frame.session.session_type,
                               .wet = tick.wet,
                               .tells_sectors = tick.frame.sectors != telemetry::Sectors::none};
    tick.reads.start(track.references_read, [known = track.live.references, driven](database::Database& db) {
        return read_references(known, driven, db);
    });
}

// The order matters: a fork of the game's session closes the old row first, then the settling is
// looked at, and only then is it decided whether rows are missing.
void keep_session_and_lap_rows(DrivingState& state, Tick& tick) {
    if (follow_game_session(state.connection.game_session, state.settle, state.session_id().has_value(),
                            tick))
        close_session_row(state, "session fork");
    tick.is_settling = state.settle.is_open();
    const bool needs_rows = !tick.is_settling && (!state.session_id() || !state.lap.row);
    // The store may be busy for several ticks. The speed is that of the first tick that lacked a
    // row, not of the one that finally gets the lock, and opening the lap below relies on it being
    // set.
    if (needs_rows && !state.lap.start_speed) state.lap.start_speed = tick.frame.speed;
    if (!needs_rows && state.writes.is_empty()) return;
    auto store = try_lock_database(state.parts.store);
    if (!store) return;
    // Older writes go first, so that they reach the store before the rows of a new session or lap.
    state.writes.flush(*store);
    if (needs_rows && !state.session_id()) open_session_row(state, tick, *store);
    // Asked again because open_session_row may have failed and left no id. A lap row needs one.
    const auto session = state.session_id();
    if (!session) return;
    if (!needs_rows || state.lap.row) return;
    const Result<> opened = state.lap_rows().open(*session, *state.lap.start_speed, tick, *store);
    state.note_health(*store, opened);
}

// True if the open row belongs to the very session the game reports and nothing is settling. run()
// uses it to skip frames out of the car that have no row left to open.
bool knows_session(const DrivingState& state, const FrameTick& tick) {
    return state.session_id() && state.connection.game_session == tick.events.session
           && !state.settle.is_open();
}

void keep_session_and_lap(DrivingState& state, Tick& tick) {
    // Rows come first: load_references needs the session id that may be made here.
    keep_session_and_lap_rows(state, tick);
    load_references(state, tick);
}

void watch_position(DrivingState& state, Tick& tick) {
    const telemetry::DriveEvents& events = tick.frame_tick.events;
    // A flashback keeps the lap row and only clears the pass through a corner. If it also begins a
    // lap anew, the laps from the present number on are taken back.
    if (events.flashback) {
        state.track.corners.under_way.clear();
        state.track.sector_clock.go_back(events.lap_begins_anew);
        if (events.lap_begins_anew) take_back_laps(state, tick.frame.lap_number);
    }
    const auto& carried_off = events.carried_off;
    if (!carried_off) return;
    log_info(
        "[LAP] CVX-3873: lap abandoned (position {:.3f} -> {:.3f} while stopped); lap row split, discarding "
        "the in-flight corner pass",
        carried_off->from, carried_off->to);
    state.lap_rows().abandon("a jump");
    lose_place(state.track);
}

// The pedal is followed even without a lap row, so that its state stays right, but points found
// then are not written.
void follow_brake(BrakePedal& brake, const Tick& tick) {
    brake.step(tick.frame, tick.now);
    const auto lap = tick.rows.lap.get();
    if (!lap || (!brake.pressed && !brake.released)) return;
    // The pedal is copied into the job: it steps on with the next frame, possibly before the queue
    // is flushed.
    tick.writes.add([lap = *lap, brake](database::Database& db) {
        if (brake.pressed) insert_brake_point(db, lap, *brake.pressed);
        if (brake.released) insert_brake_release_point(db, lap, *brake.released);
    });
}

void follow_racing_line(Tick& tick) {
    // Without a trace the curvature and offset fields of the tick stay as they were made. The
    // offset also needs the car's world position, which a frame may lack.
    const auto& racing_line = tick.references.trace;
    if (!racing_line) return;
    const float here = tick.frame.distance;
    tick.curvature = racing_line->curvature_at(here);
    tick.sharpest_ahead = racing_line->sharpest_ahead(here, 150);
    if (const auto& car = tick.frame.player_world_position)
        tick.racing_line_offset = racing_line->lateral_offset(*car, here);
}

// What is not known stays empty: a frame that does not tell tc gives nullopt instead of a zero
// that would look like a reading, and the same goes for a place outside the corners.
coaching::TechniqueMoment technique_moment(const Tick& tick) {
    const TelemetryData& frame = tick.frame;
    const float* tc = frame.tc.if_told();
    return {.time = frame.timestamp,
            .distance = frame.distance,
            .lap = frame.lap_number,
            .gear = frame.gear,
            .tc = tc ? std::optional(*tc) : std::nullopt,
            .corner = tick.in_corner ? std::optional(tick.in_corner->corner_number) : std::nullopt};
}

void follow_sectors(DrivingState& state, Tick& tick) {
    state.track.sector = state.track.sector_clock.step(tick.frame);
    if (!state.track.sector) return;
    // Points into the state, not at a copy. The next call assigns state.track.sector again, so the
    // pointer is good for this tick only.
    tick.sector = &*state.track.sector;
    // The lap timing is asked first. Only a sector it does not take for itself is recorded with
    // the lap rows.
    if (!state.connection.timing.takes_sector(*tick.sector))
        state.lap_rows().record_sector(*tick.sector, tick);
}

// s. Some games time a race's first lap from the green light, also for who comes to the line on the move.
double clock_at_line(const LapResult& lap, bool race) {
    constexpr double last_one_comes = 30;
    const double seconds = lap.notes.begins_at_ms.value_or(0) / 1000.0;
    // On lap 1 of a race, begins_at_ms of 4200 gives 4.2 s. With 95000 the 95 s are over the limit
    // and the result is 0, as it is outside a race, on later laps or with no time noted.
    return race && lap.driven.lap_number <= 1 && seconds < last_one_comes ? seconds : 0;
}

// The program may have come at the line itself.
bool began_at_line(const LapNotes& notes) {
    constexpr std::int32_t at_line_ms = 5000;
    // A lap noted from 4999 ms on still counts, one from 5000 does not. A missing start time
    // counts as 0, so the timed sectors have to be there as well.
    return notes.timed_sectors() && notes.begins_at_ms.value_or(0) < at_line_ms;
}

// Fills in what the timing could not know: fuel used, pace, session best and whether the lap is an
// outlier. The trackers take the lap in first, so the pace and the best already include it.
void measure_lap(PerTrack& track, LapResult& lap, const Tick& tick) {
    using Lap = FuelTracker::Lap;
    // A neutralized lap is filed as such even if the driver was saving fuel too.
    const Lap kind = lap.notes.was_neutralized               ? Lap::neutralized
                     : tick.saves_fuel || tick.asked_to_save ? Lap::saved_fuel
                                                             : Lap::usual;
    lap.driven.was_seen_whole |= began_at_line(lap.notes);
    // After a visit to the pit lane the tank is measured afresh and fuel_used stays unset, since
    // the difference in level would not be consumption.
    if (lap.driven.visited_pit_lane)
        track.fuel.begin_lap(*lap.frame);  // he may have refuelled
    else
        lap.fuel_used = track.fuel.lap_done(*lap.frame, lap.driven.lap_time, kind);
    track.pace.lap_done(lap.driven, lap.notes.is_valid, clock_at_line(lap, tick.race),
                        !lap.notes.was_neutralized);
    lap.pace = track.pace.seconds();
    const telemetry::DrivenLap& driven = lap.driven;
    // Only a valid lap, seen whole and without a pit visit, can lower the best. The first of them
    // is its own best; with 92.4 standing, a 91.8 makes it 91.8.
    if (lap.notes.is_valid && driven.was_seen_whole && !driven.is_pit_lap())
        track.session_best = std::min(track.session_best.value_or(driven.lap_time), driven.lap_time);
    lap.session_best = track.session_best;
    lap.is_outlier = track.pace.is_outlier(lap.driven.lap_time);
}

void follow_lap(DrivingState& state, const Tick& tick) {
    const telemetry::DriveEvents& events = tick.frame_tick.events;
    if (events.crossed_line) state.track.corners.begin_lap(tick.race);
    // The lap is measured and shown to the segments before it is moved into the queue. After the
    // move it must not be read here.
    if (auto lap = state.connection.timing.step(tick, state.lap_rows())) {
        measure_lap(state.track, *lap, tick);
        state.segments.lap_ended(*lap);
        tick.coaching_state.fuel.set(state.track.fuel);
        state.finished.push_back(std::move(*lap));
    }
    // Out of the pits, some games time no lap: the next one began at the line all the same.
    if (events.crossed_line && events.awaits_lap_time) state.track.at_line = tick.frame_tick.frame;
    // Fuel counts from the frame kept at the line, not from the present one, so what was burnt
    // while waiting for the time belongs to the new lap. The exchange empties at_line, so this
    // happens once.
    if (state.track.at_line && !events.awaits_lap_time)
        state.track.fuel.begin_lap(*std::exchange(state.track.at_line, nullptr));
    // A flashback can land in the middle of a lap, so the fuel tracker is told that it does not
    // start at the line.
    if (events.lap_begins_anew && events.flashback)
        state.track.fuel.begin_amid_lap();
    else if (events.lap_begins_anew)
        state.track.fuel.begin_lap(tick.frame);
    // Recorded after the timing has stepped, which works on the same rows and may just have ended
    // a lap with this frame.
    state.lap_rows().record_frame(tick);
    state.track.fuel.observe(tick.frame);
}

void follow_stint(DrivingState& state, const Tick& tick) {
    const std::uint32_t run = tick.frame_tick.events.run;
    // The new run number is stored and compared with the old one in one go. The count is kept in
    // the state, so if the shared tracker is busy now, a later update still brings the right
    // stint.
    if (std::exchange(state.run, run) != run) ++state.stint;
    tick.coaching_state.stint.try_with([&](StintTracker& stint) {
        stint.update(state.stint, static_cast<std::uint32_t>(tick.frame.lap_number), tick.frame.tyre_wear);
    });
}

// The order is part of the logic: corners come before the technique moment, which reads the corner
// from the tick, sectors before the lap timing that may take them, and the analyses after all that
// they read.
void analyse_driving(DrivingState& state, Tick& tick) {
    watch_arrival(state, tick);
    follow_brake(state.connection.brake, tick);
    follow_corners(state.track.corners, tick);
    follow_racing_line(tick);
    state.session.technique.begin_tick(technique_moment(tick));
    state.lap.held_back.see(tick);
    follow_sectors(state, tick);
    follow_lap(state, tick);
    follow_stint(state, tick);
    state.analyses.run(Place::on_track, tick, state.session.lines);
    state.session.mind.observe(tick);
    const PerTrack& track = state.track;
    // The flag tells the segments whether the references fit: asked for in the present weather,
    // with no reading still under way.
    state.segments.feed(tick, track.references_are_wet == tick.wet && !track.references_read.is_pending());
}

// Needs a lap in state.finished and the locked store. The lap leaves the queue whether or not the
// write succeeds; after a failure state.unsaved keeps it for keep_rows to try again.
LapResult write_next_lap(DrivingState& state, database::Database& store) {
    LapResult lap = std::move(state.finished.front());
    state.finished.pop_front();
    state.history.lap_done(lap);
    const Result<> written = write_lap(store, state.parts.samples, lap);
    // Comes before the celebration and before untold_lap takes its best, so that both work from
    // the corrected value.
    state.unsaved.correct_best_before(lap);
    state.history.celebrate(lap, state.parts.texts, state.session.lines);
    if (!written) state.unsaved.keep(lap);
    state.note_health(store, written);
    // Has the references read again with this lap in the store. The mark in the next line holds
    // that reading back until the lap's samples are written.
    state.track.references_are_wet.reset();
    state.track.last_lap_samples = lap.samples;
    state.segments.lap_written(lap);
    state.queue.untold_lap = LapPace{.time = lap.driven.lap_time, .is_clean = lap.is_clean};
    if (lap.best_before) state.queue.untold_lap->best = lap.best_before->best_lap_time;
    if (state.parts.lap_written) contain("setup history", [&] { state.parts.lap_written(lap, store); });
    return lap;
}

// Whoever finds a lap with its time finds all of its samples, too. But the coach does not keep the driver
// waiting for a file that is held for long.
bool has_lap_to_complete(const DrivingState& state, const Tick& tick) {
    constexpr std::chrono::seconds patience(2);
    // Only the front lap is looked at, so laps are completed in the order they were driven. A lap
    // that ended at 100.0 s with its samples still pending waits at 101.5 and goes ahead at 102.0.
    if (state.finished.empty()) return false;
    const LapResult& lap = state.finished.front();
    return state.parts.samples.has_written(lap.samples) || tick.at - lap.ended_at >= patience;
}

// With the store held by somebody else a lap waits, whole, for a later tick.
void complete_laps(DrivingState& state, Tick& tick) {
    auto store = try_lock_database(state.parts.store);
    if (!store) {
        LapResult& lap = state.finished.front();
        // The exchange makes the log line appear once for each waiting lap and not on every tick.
        if (!std::exchange(lap.is_deferred, true))
            log_info("[LAP] DB locked at completion for lid {} - deferring write", lap.row.id);
        return;
    }
    state.writes.flush(*store);  // the lap's sectors
    // The same test that made the stage due ends the loop, so several waiting laps can be
    // completed in one tick and an empty queue stops it.
    while (has_lap_to_complete(state, tick)) {
        LapResult lap = write_next_lap(state, *store);
        // A lap whose row id is 0 teaches no corners.
        CornerLessons lessons = lap.row.id != 0 ? learn_corners(tick, lap, *store) : CornerLessons();
        if (lessons.corrected) show_corners(state, std::move(*lessons.corrected));
        // Another list may mean other corners, so it is fetched by load_corners on the next tick
        // instead of being put in amid this one.
        if (lessons.stored_another_list) state.track.corners_wanted = true;
        tick.lap = &lap;
        state.analyses.run(Place::lap_end, tick, state.session.lines);
        state.analyses.end_lap(tick, state.session.lines);
        // tick.lap points at a local of this loop and has to be cleared before that lap goes out
        // of scope.
        tick.lap = nullptr;
        state.session.mind.lap_done(lap);
    }
}

void save_unsaved_lap(DrivingState& state) {
    auto store = try_lock_database(state.parts.store);
    if (!store) return;
    const auto recorded_game = store->session_game;  // a lap of another game may have to open its session
    const Result<> saved = state.unsaved.save_one(*store, state.parts.samples);
    // While a session is open its game is put back, whatever the saving set. Without one, the
    // value is left as save_one leaves it.
    if (state.session_id()) store->session_game = recorded_game;
    state.note_health(*store, saved);
    if (!saved) return;
    state.track.references_are_wet.reset();
    // The mark is taken now, so the next reading of references waits for the samples handed in up
    // to this point.
    state.track.last_lap_samples = state.parts.samples.mark();
}

void analyse_race(DrivingState& state, Tick& tick) {
    state.analyses.run(Place::after_laps, tick, state.session.lines);
}

void speak(DrivingState& state, Tick& tick) {
    // All the talking is done under one hold of the queue. If it is busy, nothing here runs and
    // untold_lap is still there for the next tick.
    state.parts.queue.try_with([&](coaching::MessageQueue& queue) {
        // What is said of a lap that has just ended still belongs to that lap.
        const bool lap_is_ending =
            tick.frame_tick.events.awaits_lap_time || !state.finished.empty() || state.queue.untold_lap;
        // When the driver crosses the line from lap 7, the frame may already say 8. The queue
        // stays on 7 until the time has come, the lap is written and its pace is told.
        if (!lap_is_ending) queue.set_lap(tick.frame.lap_number);
        state.queue.tell(queue, state.track.corners.priority, tick);
        state.session.lines.offer(queue, state.analyses, tick);
        state.segments.coach(tick, queue);
        state.queue.learn(queue);
    });
}

// A stage without a condition of its own runs on each tick that reaches the table.
struct Stage {
    LoopStage name;  // for the profiler
    void (*run)(DrivingState&, Tick&);
    bool (*is_due)(const DrivingState&, const Tick&) = [](const DrivingState&, const Tick&) { return true; };
};
// The stages run in this order, and the later ones rely on it. The size has to match the entries:
// a spare element would have a null run with a condition that is always true, and would be called.
constexpr std::array<Stage, 7> stages{{{LoopStage::corner_detection, load_corners},
                                       {LoopStage::db_lap_write, keep_session_and_lap},
                                       {LoopStage::section_tracking, watch_position},
                                       {LoopStage::coaching_analysis, analyse_driving},
                                       {LoopStage::lap_completion, complete_laps, has_lap_to_complete},
                                       {LoopStage::opponent_update, analyse_race},
                                       {LoopStage::coaching_dispatch, speak}}};

// ---- the tick ---------------------------------------------------------------------------------------------

void publish(DrivingState& state, Tick tick) {
    // Takes the tick by value because it is used up here. The fuel stop plan has to be in the
    // snapshot before decide_stop, which is given it.
    DrivingSnapshot snapshot{.at = tick.at,
                             .place = tick.place,
                             .pace = state.track.pace.driven(),
                             .fuel_per_lap = tick.fuel_per_lap,
                             .laps_to_go = tick.laps_to_go,
                             .laps_to_green = tick.laps_to_green,
                             .end_is_guessed = tick.end_is_guessed,
                             .green_at_ms = tick.green_at_ms,
                             .track_length_m = tick.track.known_length().value_or(0),
                             .fuel_stop = fuel_stop_plan(tick)};
    snapshot.figures.worst_corners = state.track.corners.scores.worst_three();
    state.analyses.publish(tick, snapshot);
    snapshot.next_stop = decide_stop(tick, snapshot.fuel_stop);
    // Moved last, since the analyses and decide_stop above still get the whole tick.
    snapshot.standings = std::move(tick.standings);
    tick.coaching_state.driving.set(std::move(snapshot));
}

}

DrivingStep::DrivingStep(const StepParts& parts) : state_(std::make_unique<DrivingState>(parts)) {}
// The body runs before state_ is destroyed, so the segments can still use everything in the state
// to close.
DrivingStep::~DrivingStep() { state_->segments.close_session(); }

telemetry::Step DrivingStep::step() {
    // The functions hold this, so the returned Step must not be called after the DrivingStep is
    // gone.
    return {
        .tick = [this](Instant now) { keep_rows(now); },
        .flush = [this] { flush_samples(); },
        .connected = [this](Instant now) { connected(now); },
        .frame = [this](const FrameTick& tick) { run(tick); },
        .frozen = [this](const FrameTick& tick) { state_->track.sector_clock.remember_times(*tick.frame); },
        .finish_session = [this] { return finish_session(); },
        .reset =
            [this](SessionBreak why) {
                reset(why);
                // A reset is done in one go, so it reports success at once, unlike finish_session,
                // which can ask to be called again.
                return true;
            }};
}

telemetry::Step DrivingStep::state_of_mind_step() {
    return {.frame = [&state = *state_](const FrameTick& tick) {
        state.session.mind.judge(tick.now, state.analyses);
        state.parts.coaching_state.state_of_mind = state.session.mind.state_of_mind();
    }};
}

// Sets a flag, then looks once a millisecond whether keep_rows has cleared it. Called on the
// loop's own thread it would only wait out its patience. After a timeout the flag stays set, so
// the loop still does the work when it gets there.
bool DrivingStep::close_practice(std::chrono::milliseconds patience) {
    state_->program_ends = true;
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (state_->program_ends && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return !state_->program_ends;
}

void DrivingStep::keep_rows(Instant now) {
    DrivingState& state = *state_;
    if (state.program_ends) {
        state.segments.close_session();
        // Cleared only after the closing, because the waiting thread takes it as the sign that the
        // work is done.
        state.program_ends = false;
    }
    // The whole list is swapped for an empty one under the lock and worked off afterwards. If the
    // lock is not to be had, the ids stay in place for the next call.
    const auto take = [](std::vector<std::int64_t>& ids) { return std::exchange(ids, {}); };
    for (const std::int64_t id :
         state.parts.rows.deleted_sessions.try_with(take).value_or(std::vector<std::int64_t>()))
        forget_session_row(state, id);
    if (state.parts.has_found_laps()) read_history_again(state);
    if (state.unsaved.start_if_due(now)) save_unsaved_lap(state);
    if (state.writes.is_empty()) return;
    if (auto store = try_lock_database(state.parts.store)) state.writes.flush(*store);
}

void DrivingStep::flush_samples() {
    if (state_->parts.samples.is_empty()) return;
    telemetry::mark(state_->parts.profiler, LoopStage::db_batch_write);
    state_->parts.samples.flush();
}

void DrivingStep::connected(Instant now) { state_->settle.reader_installed(now); }

void DrivingStep::run(const FrameTick& frame) {
    // Frames of a spectator and torn frames change nothing, not even the context.
    if (frame.spectator || frame.frame->is_torn()) return;
    DrivingState& state = *state_;
    if (state.settings != frame.settings) {
        state.settings = frame.settings;
        state.topics.emplace(frame.settings->coaching);
    }
    // Must come before make_tick, so that the tick is built from the state of the new track and
    // not of the one just left.
    if (state.context.step(*frame.frame, frame.game)) reset_track(state);
    const bool is_out_of_car = frame.frame->is_out_of_car();
    if (is_out_of_car && knows_session(state, frame)) return;
    Tick tick = make_tick(state, frame);
    // Out of the car with no settled session row yet: only the rows are seen to. Nothing is
    // analysed, said or published.
    if (is_out_of_car) return keep_session_and_lap_rows(state, tick);
    for (const Stage& stage : stages) {
        if (!stage.is_due(state, tick)) continue;
        telemetry::mark(state.parts.profiler, stage.name);
        stage.run(state, tick);
    }
    publish(state, std::move(tick));
}

bool DrivingStep::finish_session() {
    DrivingState& state = *state_;
    state.segments.close_session();
    auto store = try_lock_database(state.parts.store);
    // Nothing has been taken from the queues yet, so the next call can start over with the same
    // laps.
    if (!store) {
        log_info("[PERF] Session end: DB locked, will retry next frame");
        return false;
    }
    // Queued writes first, then all finished laps, without the patience that has_lap_to_complete
    // has for their samples. Corner learning and the lap end analyses are not run for these laps.
    state.writes.flush(*store);
    while (!state.finished.empty()) write_next_lap(state, *store);
    const auto session = state.session_id();
    if (!session) return true;
    const auto& best = state.track.live.references.best;
    review_session({.session = *session,
                    .track = state.context.track.key,
                    .best_lap_time = best ? std::optional(best->best_lap_time) : std::nullopt,
                    .coaching = state.settings->coaching,
                    .texts = state.parts.texts,
                    .analyses = state.analyses,
                    .coaching_state = state.parts.coaching_state},
                   *store);
    return true;
}

void DrivingStep::reset(SessionBreak why) {
    // A disconnect is the wider case: reset_connection closes the row and the timing and then
    // calls reset_session itself.
    if (why == SessionBreak::disconnected)
        reset_connection(*state_);
    else
        reset_session(*state_);
}

}
