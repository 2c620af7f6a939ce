/*
 * Sums up what was driven and said with one car on one track, from three queries over sessions,
 * laps and tips. They share the condition is_wanted and bind track, car names and game in the same
 * order, as ?1 to ?3. Progress from session to session is not computed in SQL: the lap query gives
 * one row per session, oldest first, and add_laps walks through them. With nothing driven, the
 * counts stay 0 and the dates and best lap empty.
 */
#include "database/coaching/track_car_profile.h"

#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"

namespace database {
namespace {

// Of a session `s`: ?1 track, ?3 game
constexpr std::string_view is_wanted =
    "(s.track_name = ?1 AND s.imported_reference = 0 AND (?3 IS NULL OR s.game IS NULL OR s.game = ?3))";

// The laps of one session with the wanted car. Laps with a time above 0 are counted, but the best
// is taken from those that pass is_good_lap, so a session can have laps and no best.
struct SessionLaps {
    std::int64_t session_id = 0;
    std::int64_t started_at = 0;
    std::int32_t laps = 0;
    std::optional<double> best_lap_time;
};
constexpr auto description(Of<SessionLaps>) {
    using S = SessionLaps;
    return record("SessionLaps", field<&S::session_id>(), field<&S::started_at>(), field<&S::laps>(),
                  field<&S::best_lap_time>());
}

// Needs the sessions from oldest to newest. Bests of 92.1, 91.8, none, 91.8 and 92.0 give one
// improving, one stable and one worsening; the first has nothing to be compared with.
void add_laps(TrackCarProfile& profile, const std::vector<SessionLaps>& sessions) {
    std::optional<double> before;
    for (const SessionLaps& session : sessions) {
        profile.total_laps += session.laps;
        const auto best = session.best_lap_time;
        // Its laps are already counted. As `before` stays untouched, the next session is compared
        // with the last one that had a best.
        if (!best) continue;
        if (before)
            ++(best < before   ? profile.improving_count
               : best > before ? profile.worsening_count
                               : profile.stable_count);
        before = best;
        // On a tie the earlier session keeps the record.
        if (profile.best_lap_time && *profile.best_lap_time <= *best) continue;
        profile.best_lap_time = best;
        profile.best_lap_session_id = session.session_id;
        profile.best_lap_session_started_at = session.started_at;
    }
}

}

Result<TrackCarProfile> get_track_car_profile(Database& db, const TrackName& track, const CarName& car,
                                              std::optional<std::string_view> game) {
    const std::string names = TRY(names_of_car(db, car.text));
    TrackCarProfile profile;
    // MIN and MAX over no rows are null, hence the optional dates beside a plain count.
    std::tie(profile.total_sessions, profile.first_session_date, profile.latest_session_date) =
        TRY(db.row<std::int32_t, std::optional<std::int64_t>, std::optional<std::int64_t>>(
            {"SELECT COUNT(*), MIN(started_at), MAX(started_at) FROM sessions s WHERE car_name", in_list_2,
             "AND", is_wanted},
            track.text, names, game));
    // A lap counts by its own car name where it has one, otherwise by its session's. The ORDER BY
    // is what add_laps relies on; without it the comparisons would be meaningless.
    add_laps(profile,
             TRY(db.rows<SessionLaps>(
                 {"SELECT s.session_id, s.started_at, COUNT(*) FILTER (WHERE l.lap_time > 0),",
                  "MIN(l.lap_time) FILTER (WHERE", is_good_lap,
                  ") FROM sessions s JOIN laps l USING (session_id)", "WHERE IFNULL(l.car_name, s.car_name)",
                  in_list_2, "AND", is_wanted, "GROUP BY s.session_id ORDER BY s.started_at, s.session_id"},
                 track.text, names, game)));
    // The total includes tips still queued, so it can exceed played and skipped together.
    std::tie(profile.total_tips, profile.played_tips, profile.skipped_tips) =
        TRY(db.row<std::int32_t, std::int32_t, std::int32_t>(
            {"SELECT COUNT(*), COUNT(*) FILTER (WHERE ct.status = 'played'),",
             "COUNT(*) FILTER (WHERE ct.status = 'skipped')",
             "FROM coaching_tips ct JOIN sessions s USING (session_id)",
             "WHERE ct.status <> 'rejected' AND s.car_name", in_list_2, "AND", is_wanted},
            track.text, names, game));
    return profile;
}

}
