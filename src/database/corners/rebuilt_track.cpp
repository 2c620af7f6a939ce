/*
 * Decides whether a new corner list describes different ground from the old one and, if so, moves
 * what was recorded before the change to a layout of its own. Lap lengths and apexes decide first.
 * Then the learned laps give the first session on the new corners, and the sessions before it give
 * the days that name the old layout. These questions select by the present layout, so they must be
 * answered before the first update changes it. The updates then follow one by one, and the bests
 * come last because they are checked against laps that already carry their new layout.
 */
#include "database/corners/rebuilt_track.h"

#include "base/record/json.h"
#include "database/driving/lost_bests.h"
#include "database/sqlite/in_list.h"
#include "names/games.h"

#include <algorithm>
#include <cmath>

namespace database {
namespace {

// The lists must have equally many corners in the same order. One corner more or fewer gives
// false, whatever the distances are.
bool are_near(std::span<const names::CornerDefinition> corners, const Apexes& apexes, double near_m) {
    return std::ranges::equal(
        corners, apexes, [&](const names::CornerDefinition& corner, std::uint32_t apex) {
            return std::fabs(static_cast<double>(corner.distance_apex) - apex) <= near_m;
        });
}

// Some games measure the way that the car has driven, and of some tracks the length is told only at times:
// then all corners have moved alike.
bool is_rebuilt(const TrackBefore& before, const TrackBefore& now) {
    // A lap of 5000 m may change by 60 m, one of 7000 m by 70 m, before the corners are compared
    // at all.
    const float least = std::fmax(60.F, before.lap_length / 100);  // metres
    if (std::fabs(now.lap_length - before.lap_length) <= least) return false;
    Apexes stretched;
    // If the lap went from 5000 to 5200 m, an apex at 1000 m is expected at 1040 m. When every new
    // apex is within 30 m of such a place, only the measure has changed.
    for (const names::CornerDefinition& corner : before.corners)
        stretched.push_back(static_cast<std::uint32_t>(static_cast<float>(corner.distance_apex)
                                                       * now.lap_length / before.lap_length));
    constexpr double same_apex_m = 30;
    return !are_near(now.corners, stretched, same_apex_m);
}

// By the laps that had the new corners learned
Result<std::optional<std::int64_t>> first_session_on(Database& db, const LearnedList& list,
                                                     std::span<const names::CornerDefinition> corners) {
    constexpr double same_apex_m = 100;
    for (const auto& [session, apexes] : TRY(get_learned_corner_laps(db, list)))
        if (are_near(corners, apexes, same_apex_m)) return session;
    return std::nullopt;
}

// The track is compared in code and not in the query, because both names must be folded first. The
// ids become one JSON text, so that a single parameter can carry the whole list.
Result<std::string> sessions_before(Database& db, const LearnedList& list, std::int64_t session) {
    std::vector<std::int64_t> sessions;
    for (const auto& [id, track] : TRY((db.rows<std::int64_t, std::string>(
             "SELECT session_id, track_name FROM sessions s WHERE game = ?1 AND session_id < ?2 AND EXISTS "
             "(SELECT 1 FROM laps l WHERE l.session_id = s.session_id AND IFNULL(l.track_layout, '') = ?3)",
             list.game, session, list.layout.value_or("")))))
        if (TrackName{track}.folded() == list.track.folded()) sessions.push_back(id);
    return to_json(sessions);
}

// Each layout gets the best of its own laps.
Result<> part_bests(Database& db, const LearnedList& list, std::string_view old_layout) {
    const std::string track = list.track.folded(), layout = list.layout.value_or("");
    // Copies the rows under the old layout's name and leaves the present ones in place, so for a
    // moment both layouts claim the same laps.
    TRY(db.run(
        "INSERT INTO personal_bests (track_name, car_name, best_lap_time, best_sector_1, best_sector_2, "
        "best_sector_3, lap_id, achieved_at, session_type, is_wet, game, track_layout) "
        "SELECT track_name, car_name, best_lap_time, best_sector_1, best_sector_2, best_sector_3, lap_id, "
        "achieved_at, session_type, is_wet, game, ?4 FROM personal_bests "
        "WHERE track_name = ?1 AND IFNULL(track_layout, '') = ?2 AND game = ?3",
        track, layout, list.game, old_layout));
    constexpr std::int64_t no_lap = 0;
    // Of each such pair, the row whose lap has the other layout loses its lap here, before
    // replace_lost_bests runs. IS is used because it also holds between two NULLs, where = would
    // not.
    TRY(
        db.run("UPDATE personal_bests AS b SET lap_id = ?5 WHERE track_name = ?1 AND game = ?3 "
               "AND IFNULL(track_layout, '') IN (?2, ?4) AND NOT EXISTS (SELECT 1 FROM laps l "
               "WHERE l.lap_id = b.lap_id AND l.track_layout IS b.track_layout)",
               track, layout, list.game, old_layout, no_lap));
    return replace_lost_bests(db, "[CORNERS]");
}

}

Result<bool> set_rebuilt_track_apart(Database& db, const LearnedList& list, const TrackBefore& before,
                                     const TrackBefore& now) {
    const names::Game* game = names::game_with_id(list.game);
    // A game that is not in the list of games is not turned away here; only a known one whose
    // layouts do not differ is.
    if ((game && !game->layouts_differ) || !is_rebuilt(before, now)) return false;
    const auto first = TRY(first_session_on(db, list, now.corners));
    if (!first) return false;
    const std::string sessions = TRY(sessions_before(db, list, *first)), layout = list.layout.value_or("");
    // MIN and MAX over no sessions are NULL, and so is a text joined with NULL. No earlier session
    // therefore means no days, and nothing is changed.
    const auto days = TRY(db.row<std::optional<std::string>>(
        {"SELECT date(MIN(started_at), 'unixepoch', 'localtime') || ' – ' ||",
         "date(MAX(started_at), 'unixepoch', 'localtime') FROM sessions WHERE session_id", in_list_1},
        sessions));
    if (!days) return false;
    // A layout "GP" becomes "GP, " and the days; without a layout the days alone are the name.
    const std::string old_layout = layout.empty() ? *days : layout + ", " + *days;

    // A session may hold laps of several layouts. Only those of this one are moved, so both
    // conditions are needed.
    TRY(db.run(
        {"UPDATE laps SET track_layout = ?3 WHERE IFNULL(track_layout, '') = ?1 AND session_id", in_list_2},
        layout, sessions, old_layout));
    for (const auto* table :
         {"coaching_focus_outcomes", "coaching_session_cause_losses", "coaching_session_loss_contexts"})
        TRY(db.run(Sql::assembled(fmt::format(
                       "UPDATE {} SET layout = ?3 WHERE IFNULL(layout, '') = ?1 AND session_id {}", table,
                       in_list_2)),
                   layout, sessions, old_layout));
    const std::string track = list.track.folded();
    // Goals are parted by time instead of by session: those set before the first session on the
    // new corners started go to the old layout.
    TRY(db.run(
        "UPDATE user_goals SET track_layout = ?4 WHERE track_name = ?1 AND track_layout = ?2 AND game = ?3 "
        "AND set_at < (SELECT started_at FROM sessions WHERE session_id = ?5)",
        track, layout, list.game, old_layout, *first));
    TRY(db.run(
        "UPDATE driver_struggle_areas SET layout = ?4 WHERE track_name = ?1 AND layout = ?2 AND game = ?3 "
        "AND last_detected < (SELECT started_at FROM sessions WHERE session_id = ?5)",
        track, layout, list.game, old_layout, *first));
    // There is no condition on time here: every list stored under this track, layout and game goes
    // to the old layout.
    TRY(db.run("UPDATE learned_corners SET layout = ?4 WHERE track_name = ?1 AND layout = ?2 AND game = ?3",
               track, layout, list.game, old_layout));
    TRY(part_bests(db, list, old_layout));
    log.info(
        "[CORNERS] '{}' was rebuilt: its lap of {:.0f} m has become {:.0f} m. What was driven before is of "
        "'{}'",
        track, before.lap_length, now.lap_length, old_layout);
    return true;
}

}
