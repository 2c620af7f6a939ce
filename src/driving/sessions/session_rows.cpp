/*
 * Keeps the stored session in step with the one in the game. A change seen by follow_game_session
 * opens the settle window, and the old session ends only when that has closed. An empty
 * state.session then marks that open_session may create the next row and start afresh what belongs
 * to a single session. Deleting the open session takes the same way out, through end_session.
 */
#include "driving/sessions/session_rows.h"

#include "base/log.h"
#include "driving/laps/lap_rows.h"

namespace driving {
namespace {

std::string text_of(std::optional<std::uint8_t> type) { return type ? std::to_string(*type) : "none"; }

}

void follow_game_session(DrivingState& state, const Tick& tick) {
    telemetry::SettleWindow& settle = *tick.loop.settle;
    const auto type = text_of(tick.frame.session.session_type);
    // While the window is open, further changes neither reopen it nor are logged again. Without an
    // open session there is nothing to part from.
    if (state.session && !settle.is_open() && state.fork.is_new(tick.frame, tick.track.key)) {
        log_info(
            "[SESSION] New game session detected (type {} -> {}, lap {} -> {}); holding 2000ms for the game "
            "to settle",
            text_of(state.fork.type), type, state.fork.lap, tick.frame.lap_number);
        settle.session_changed(tick.at);
    }
    // This has to follow the comparison, or the frame would be compared with itself. A drop from
    // lap 7 to lap 1 is thus seen on one tick only; the open window carries it on from there.
    state.fork.remember(tick.frame, tick.track.key);
    // Closing also resets the window, so what follows runs once for each time it was opened.
    if (!settle.close_when_settled(tick.at)) return;
    if (!state.session)
        return log_info(
            "[SESSION] Settle window closed with no open DB session (type {}, lap {}); creation is free "
            "again",
            type, tick.frame.lap_number);
    log_info("[SESSION] Settled on session type {} at lap {}; starting a new DB session", type,
             tick.frame.lap_number);
    end_session(state, "session fork");
}

void open_session(DrivingState& state, const Tick& tick, database::Database& db) {
    const std::string game(names::game(tick.game).id);
    const auto id = create_session(db, {.track = {tick.track.key},
                                        .car = {tick.frame.car},
                                        .session_type = tick.frame.session.session_type,
                                        .game = game});
    if (!id) return;  // the next tick tries again
    state.session = *id;
    state.parts.rows.session.set(*id);
    // end_session leaves this one set, so the session driven last can still be found;
    // forget_session clears it if that row is deleted.
    state.parts.rows.last_session.set(*id);
    state.references_are_wet.reset();
    state.live_track.references.stops_are_read = false;
    state.pace = PaceReference(tick.track.known_length());
    state.fuel.new_session();
    ++state.stint;
    state.parts.records.session_context.set(state.history.begin(db, {.track = {tick.track.key},
                                                                     .car = {tick.frame.car},
                                                                     .layout = tick.frame.track_layout,
                                                                     .game = game,
                                                                     .wet = tick.wet}));
}

void end_session(DrivingState& state, std::string_view occasion) {
    // The lap is given up while state.session still holds its id.
    abandon_lap(state, occasion);
    lose_place(state);
    state.session.reset();
    state.parts.rows.session.set(std::nullopt);
    state.parts.records.session_context.set(std::nullopt);
}

void forget_session(DrivingState& state, std::int64_t id) {
    LiveRows& rows = state.parts.rows;
    // The deleted session may be an earlier one, so this and the finished laps are dealt with
    // before asking whether it is the open one.
    if (rows.last_session.get() == id) rows.last_session.set(std::nullopt);
    std::erase_if(state.finished, [&](const LapResult& lap) { return lap.session == id; });
    // With no session open the comparison is unequal for every id, and it ends here.
    if (state.session != id) return;
    log_info("[SESSION] Session {} was deleted; the loop stops writing to it", id);
    end_session(state, "session deleted");
}

}
