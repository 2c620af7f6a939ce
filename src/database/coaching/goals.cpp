/*
 * Stores lap-time goals, one row per track, car, layout and game, and reads them back with two
 * bests beside each. Writing folds the track name and reduces the car to its key, so that
 * different spellings reach the same row. The current best comes from a subquery in the listing.
 * The best at the time of setting needs a second pass over laps, because sessions hold raw
 * spellings that must first be mapped to those keys.
 */
#include "database/coaching/goals.h"

#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"

#include <map>

namespace database {

// Layout and game are '' rather than NULL because SQLite treats NULLs in such a key as distinct,
// and replacing a goal would then add a second row.
constinit const Sql goals_tables = R"sql(
CREATE TABLE IF NOT EXISTS user_goals (
    track_name TEXT NOT NULL,  -- folded
    car_name TEXT NOT NULL,    -- canonical key of the display name
    target_lap_time REAL NOT NULL,
    set_at INTEGER NOT NULL,
    track_layout TEXT NOT NULL DEFAULT '',
    game TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (track_name, car_name, track_layout, game)
);
)sql";

namespace {

// A NULL parameter makes its comparison NULL, which IFNULL turns into 1, so a layout or game left
// out filters nothing. A given game also matches goals stored under ''.
constexpr std::string_view is_on_layout_3_in_game_4 =
    "IFNULL(track_layout = ?3, 1) AND IFNULL(game IN (?4, ''), 1)";

// Sessions spell a track and a car in many ways: all of them, by their keys.
using Names = std::pair<std::string, std::string>;
using Spellings = std::map<Names, std::vector<Names>>;

Result<Spellings> spellings_of_sessions(Database& db) {
    Spellings spellings;
    for (const auto& [track, car] :
         TRY(db.rows<std::string, std::string>("SELECT DISTINCT track_name, car_name FROM sessions")))
        spellings[{TrackName{track}.folded(), CarName{car}.key()}].emplace_back(track, car);
    return spellings;
}

// Takes completed laps up to and including the given second and returns 0 when there are none.
// Each spelling is asked for as a pair, exactly as some session wrote it.
Result<double> best_lap_until(Database& db, std::span<const Names> spellings, std::int64_t time,
                              std::optional<std::string_view> layout, std::optional<std::string_view> game) {
    double best = 0;
    for (const auto& [track, car] : spellings) {
        // MIN over no laps still yields one row, holding NULL, hence the optional inside a query
        // for a single row.
        const auto found = TRY(db.row<std::optional<double>>(
            {"SELECT MIN(l.lap_time) FROM sessions s JOIN laps l USING (session_id)",
             "WHERE s.track_name = ?1 AND s.car_name = ?2 AND l.completed_at <= ?3",
             "AND (?4 IS NULL OR IFNULL(l.track_layout, '') = ?4) AND IFNULL(s.game = ?5, 1) AND",
             is_good_lap},
            track, car, time, layout, game));
        // Zero stands for nothing found yet: 92.4, then none, then 91.8 ends as 91.8.
        if (found && (best == 0 || *found < best)) best = *found;
    }
    return best;
}

}

// Setting a goal again replaces the whole row and moves its time to now, so the starting best is
// then taken from the new moment.
Result<> set_user_goal(Database& db, const TrackName& track, const CarName& car, double target_lap_time,
                       std::string_view layout, std::string_view game) {
    return db.run(
        "INSERT OR REPLACE INTO user_goals "
        "(track_name, car_name, target_lap_time, set_at, track_layout, game) VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
        track.folded(), car.key(), target_lap_time, db.now(), layout, game);
}

// Naming a game also deletes the goal that holds in every game; leaving layout or game out deletes
// across all of them.
Result<> delete_user_goal(Database& db, const TrackName& track, const CarName& car,
                          std::optional<std::string_view> layout, std::optional<std::string_view> game) {
    return db.run({"DELETE FROM user_goals WHERE track_name = ?1 AND car_name", in_list_2, "AND",
                   is_on_layout_3_in_game_4},
                  track.folded(), TRY(keys_of_car(db, car)), layout, game);
}

Result<std::vector<UserGoalRow>> get_user_goals(Database& db, const std::optional<TrackName>& track,
                                                const std::optional<CarName>& car,
                                                std::optional<std::string_view> layout,
                                                std::optional<std::string_view> game) {
    auto goals = TRY(
        db.rows<UserGoalRow>({R"sql(
        SELECT g.track_name, g.car_name, g.target_lap_time, g.set_at,
            (SELECT IFNULL(MIN(pb.best_lap_time), 0) FROM personal_bests pb
             WHERE pb.track_name = g.track_name AND pb.car_name = g.car_name AND pb.best_lap_time > 0), 0
        FROM user_goals g WHERE (?1 IS NULL OR g.track_name = ?1)
            AND (?2 IS NULL OR g.car_name)sql",
                              in_list_2, ") AND", is_on_layout_3_in_game_4, "ORDER BY g.set_at DESC"},
                             track ? std::optional(track->folded()) : std::nullopt,
                             car ? std::optional(TRY(keys_of_car(db, *car))) : std::nullopt, layout, game));
    // Without goals the scan over all sessions is spared.
    if (goals.empty()) return goals;
    auto spellings = TRY(spellings_of_sessions(db));
    // A goal on a pair never driven gets an empty list from the map and so a starting best of 0.
    for (UserGoalRow& goal : goals)
        goal.start_pb =
            TRY(best_lap_until(db, spellings[{goal.track_name, goal.car_name}], goal.set_at, layout, game));
    return goals;
}

}
