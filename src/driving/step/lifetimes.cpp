/*
 * Begins and ends what the driving step remembers, at four depths: connection, session, track and
 * corners. Each reset puts fresh values into its part of DrivingState, resets the analyses that
 * belong to it and publishes the emptied state, so that readers do not go on seeing the old one.
 * The session's row is shared by pointer with the laps driven in it, which lets laps that are
 * still waiting find their session after the loop has gone on to another. Clearing
 * references_are_wet is the common way to have the references read again.
 */
#include "driving/step/lifetimes.h"

#include "base/log.h"
#include "database/coaching/analyzer_resets.h"
#include "database/driving/sessions_and_laps.h"
#include "driving/driving_snapshot.h"
#include "names/track_identity.h"

namespace driving {

namespace {

std::optional<names::TrackName> former_track(const telemetry::TelemetryData& frame) {
    // A frame that names no former track gives none. Otherwise the name is resolved to its key, as
    // the stored rows are looked up by key.
    if (!frame.former_track) return std::nullopt;
    return names::TrackName{names::resolve_track_alias(*frame.former_track).key};
}

}

void reset_track(DrivingState& state) {
    // The lap is abandoned while the old track state is still there; the next line replaces all of
    // it. context has to be on the new track already, since the pace takes its length from there.
    state.lap_rows().abandon("a change of track or car");
    state.track = {.corners_wanted = true, .pace = PaceReference(state.context.track.known_length())};
    state.session.technique = {};
    state.segments.leave_track();
    state.analyses.reset(BelongsTo::track);
    state.parts.coaching_state.live_track.set(state.track.live);
    state.parts.coaching_state.segments.set(std::vector<coaching::Segment>());
    state.parts.coaching_state.corner_score.set(std::nullopt);
}

// Corners and references stay, because the track is the same. The session's row is not closed
// here; whoever ends the row calls close_session_row.
void reset_session(DrivingState& state) {
    state.session = {};
    lose_place(state.track);
    state.segments.begin_anew();
    state.history.session_over();
    state.track.own_pits.new_session();
    state.analyses.reset(BelongsTo::session);
    state.parts.coaching_state.state_of_mind = coaching::MentalState::calm;
    state.parts.coaching_state.driving.set(DrivingSnapshot());

    database::AnalyzerResets tally{.reset = state.analyses.names()};
    log_info("[SESSION_RESET] all {} analyzers reset", tally.reset.size());
    // Queued, as the store may be busy now. The log line above reads the tally before it is moved
    // into the job.
    state.writes.add([tally = std::move(tally)](database::Database& db) {
        if (const auto done = record_analyzer_resets(db, tally); !done)
            log_info("[SESSION_RESET] could not record the reset tally: {}", done.error().text);
    });
}

void reset_connection(DrivingState& state) {
    close_session_row(state, "disconnect");
    // The timing gives up its lap before the connection that holds it is replaced in the next
    // line.
    state.connection.timing.give_up(state.lap_rows());
    state.connection = {};
    state.parts.coaching_state.parting_words.set(std::vector<coaching::CoachingMessage>());
    state.parts.coaching_state.corner_score.set(std::nullopt);
    reset_session(state);
}

void open_session_row(DrivingState& state, const Tick& tick, database::Database& db) {
    const std::string game(names::game(tick.game).id);
    const auto id = state.session_row->id
                        ? Result<std::int64_t>(*state.session_row->id)  // a lap that waited has made it
                        : create_session(db, {.track = {tick.track.key},
                                              .car = {tick.frame.car},
                                              .session_type = tick.frame.session.session_type,
                                              .game = game});
    state.note_health(db, id);
    if (!id) return;  // the next tick tries again
    // Written into the shared row, so laps that already point at it find the id as well.
    state.session_row->id = *id;
    state.parts.rows.session.set(*id);
    state.parts.rows.last_session.set(*id);
    state.track.references_are_wet.reset();
    state.track.live.references.stops_are_read = false;
    // Entering a race keeps the pace learned so far; any other session starts with an empty one.
    if (tick.frame.session.is_race())
        state.track.pace.race_entered();
    else
        state.track.pace = PaceReference(tick.track.known_length());
    state.track.session_best.reset();
    state.track.fuel.new_session();
    ++state.stint;
    tick.coaching_state.session_context.set(state.history.begin(db, {.track = {tick.track.key},
                                                                     .former_track = former_track(tick.frame),
                                                                     .car = {tick.frame.car},
                                                                     .layout = tick.frame.track_layout,
                                                                     .game = game,
                                                                     .wet = tick.wet}));
}

void read_history_again(DrivingState& state) {
    // If two stops are already counted, the stored ones are not asked for again. With none
    // counted, they are.
    state.track.references_are_wet.reset();
    // Those that were taken over would count twice.
    if (state.track.own_pits.stops == 0) state.track.live.references.stops_are_read = false;
    state.segments.read_lessons_again();
}

void close_session_row(DrivingState& state, std::string_view occasion) {
    state.lap_rows().abandon(occasion);
    lose_place(state.track);
    // A new row object, instead of an emptied one: laps still waiting hold the old one and keep
    // its id.
    state.session_row = std::make_shared<SessionRow>();
    state.parts.rows.session.set(std::nullopt);
    state.parts.coaching_state.session_context.set(std::nullopt);
}

void forget_session_row(DrivingState& state, std::int64_t id) {
    LiveRows& rows = state.parts.rows;
    if (rows.last_session.get() == id) rows.last_session.set(std::nullopt);
    // Samples are discarded while the laps are still listed; the erase below would lose their row
    // ids.
    for (const LapResult& lap : state.finished)
        if (lap.session == id) state.parts.samples.discard(lap.row.id);
    state.unsaved.forget_session(id, state.parts.samples);
    std::erase_if(state.finished, [&](const LapResult& lap) { return lap.session == id; });
    state.track.references_are_wet.reset();
    state.segments.forget_references();
    // For a session that is not the open one the work ends here, and the current lap goes on.
    if (state.session_id() != id) return;
    log_info("[SESSION] Session {} was deleted; the loop stops writing to it", id);
    if (state.lap.row) state.parts.samples.discard(state.lap.row->id);
    close_session_row(state, "session deleted");
}

void take_back_laps(DrivingState& state, std::int32_t from_number) {
    // Matches by row as well as by number. Going back to lap 5 drops laps 5 and 6 of this session,
    // but keeps lap 4 and laps of the same numbers from another session.
    const auto is_taken_back = [row = state.session_row, from_number](const LapResult& lap) {
        return lap.session_row == row && lap.driven.lap_number >= from_number;
    };
    std::erase_if(state.finished, is_taken_back);
    state.unsaved.forget(is_taken_back);
    state.writes.add([&state, row = state.session_row, from_number](database::Database& db) {
        // Looked at when the job runs, not when it is queued: the row may get its id in between.
        // Without one, nothing was stored that could be taken back.
        if (!row->id) return;
        if (const auto done = database::take_back_laps(db, *row->id, from_number); !done)
            return log_info("[LAP] could not take back the laps from {} on: {}", from_number,
                            done.error().text);
        log_info("[LAP] A flashback took back the laps from {} on", from_number);
        // Reset inside the job, so that the references are read again only after the stored laps
        // have been dealt with.
        state.track.references_are_wet.reset();
    });
}

void show_corners(DrivingState& state, CornerList list) {
    // A new list each time, never a change to the old one: whoever still holds that pointer, such
    // as the current tick, keeps a list that does not change.
    state.track.live.corners = std::make_shared<const CornerList>(std::move(list));
    state.parts.coaching_state.live_track.set(state.track.live);
}

void install_corners(DrivingState& state, CornerList list) {
    show_corners(state, std::move(list));
    // Progress and scores were measured against the old corners, so they go, and so does what the
    // corner analyses remember.
    state.track.corners = {};
    state.analyses.reset(BelongsTo::corners);
}

void lose_place(PerTrack& track) {
    // Without this, follow_lap could start the fuel count from a line crossing before the jump.
    // The lap row is left alone; callers that want it gone abandon it themselves.
    track.at_line.reset();
    track.corners.under_way.clear();
    track.sector_clock = {};
}

}
