#include "database/driving/session_history.h"

#include "base/record/json.h"
#include "database/coaching/tips.h"
#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"
#include "database/driving/pit_stops.h"
#include "database/driving/sessions_and_laps.h"
#include "names/track_identity.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace database {
namespace {

// Over dry and wet laps an average would be a time that nobody drove: those in the weather of the best one.
Result<std::vector<double>> comparable_times(Database& db, std::int64_t session_id) {
    const bool is_wet = !TRY(get_wet_sessions(db, session_id)).empty();
    return db.rows<double>({"SELECT l.lap_time FROM laps l WHERE l.session_id = ?1 AND", is_good_lap,
                            "AND NOT", began_slowly, "AND l.visited_pit_lane = 0 AND", had_one_weather,
                            "AND (", has_unknown_weather, "OR", is_wet_lap, "= ?2)"},
                           session_id, is_wet);
}

Result<std::set<std::int64_t>> get_continued_races(Database& db) {
    std::set<std::int64_t> races;
    for (const auto& [session, first_lap] : TRY(db.rows<std::int64_t, std::int32_t>(
             "SELECT session_id, MIN(lap_number) AS first_lap FROM sessions JOIN laps USING (session_id) "
             "WHERE session_type >= 10 GROUP BY session_id HAVING first_lap > 1")))
        if (TRY(get_race_before_restart(db, session, first_lap))) races.insert(session);
    return races;
}

Result<std::set<std::int64_t>> get_sessions_to_practise(Database& db) {
    const auto sessions = TRY(db.rows<std::int64_t>(
        {"SELECT DISTINCT l.session_id FROM laps l WHERE", is_good_lap, "AND NOT", began_slowly,
         "AND l.visited_pit_lane = 0",
         "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id)"}));
    return std::set(sessions.begin(), sessions.end());
}

}

Result<SessionStats> get_session_stats(Database& db, std::int64_t session_id) {
    SessionStats stats{.track_name = "Unknown", .car_name = "Unknown"};
    bool is_imported = false;
    const auto session = db.row<std::string, std::string, bool>(
        "SELECT track_name, car_name, imported_reference FROM sessions WHERE session_id = ?1", session_id);
    if (session) std::tie(stats.track_name, stats.car_name, is_imported) = *session;

    std::vector<double> clean;
    double best = std::numeric_limits<double>::infinity();
    for (const LapData& lap : TRY(get_session_laps(db, session_id))) {
        if (!lap.is_completed || is_imported) continue;
        ++stats.total_laps;
        if (is_clean_timed_lap(lap)) clean.push_back(lap.lap_time);
        if (counts_in_results(lap)) best = std::min(best, lap.lap_time);
    }
    stats.valid_laps = static_cast<std::int32_t>(clean.size());
    stats.invalid_laps = stats.total_laps - stats.valid_laps;
    if (clean.empty()) return stats;
    if (auto times = TRY(comparable_times(db, session_id)); !times.empty()) clean = std::move(times);
    stats.best_lap_time = best;
    stats.average_lap_time = mean(clean);
    stats.consistency_std_dev = standard_deviation(clean);
    return stats;
}

Result<std::set<std::int64_t>> get_wet_sessions(Database& db, std::optional<std::int64_t> session) {
    // Beside MIN(), SQLite takes the other columns from the row that has it
    const auto sessions = TRY(
        db.rows<std::int64_t>({"SELECT session_id FROM (SELECT l.session_id, MIN(l.lap_time),", is_wet_lap,
                               "AS is_wet FROM laps l WHERE", is_good_lap, "AND NOT", began_slowly,
                               "AND l.visited_pit_lane = 0 AND l.session_id BETWEEN IFNULL(?1, 0) AND",
                               "IFNULL(?1, 9223372036854775807) GROUP BY l.session_id) WHERE is_wet"},
                              session));
    return std::set(sessions.begin(), sessions.end());
}

Result<std::vector<SessionInfo>> get_sessions_for_track(Database& db, const TrackName& track,
                                                        const CarName& car,
                                                        std::optional<std::string_view> game,
                                                        std::optional<std::string_view> layout) {
    auto sessions = TRY(db.rows<SessionInfo>(
        {"SELECT session_id, track_name, car_name,", model_of_session,
         ", started_at, 0, 0, 0, 0, game, session_type,", layout_of_session,
         "AS driven_layout, 0, 0 FROM sessions s WHERE track_name = ?1 AND car_name", in_list_2,
         "AND imported_reference = 0 AND (?3 IS NULL OR game IS NULL OR game = ?3)",
         "AND (?4 IS NULL OR IFNULL(driven_layout, '') = ?4) ORDER BY started_at DESC"},
        track.text, TRY(names_of_car(db, car.text)), game, layout));
    const auto wet = TRY(get_wet_sessions(db));
    for (SessionInfo& session : sessions) {
        const auto stats = get_session_stats(db, session.session_id);
        if (!stats) continue;
        session.total_laps = stats->total_laps;
        session.best_lap_time = stats->best_lap_time;
        session.average_lap_time = stats->average_lap_time;
        session.consistency_std_dev = stats->consistency_std_dev;
        session.is_wet = wet.contains(session.session_id);
    }
    return sessions;
}

Result<std::vector<SessionInfo>> list_sessions(Database& db, const SessionFilter& filter) {
    std::vector<std::string> games = filter.games;
    std::erase(games, "");
    auto sessions = TRY(db.rows<SessionInfo>(
        {"SELECT s.session_id, s.track_name, s.car_name,", model_of_session,
         ", s.started_at, COUNT(l.lap_time), IFNULL(MIN(l.lap_time) FILTER (WHERE", is_good_or_first_lap,
         "), 0), IFNULL(AVG(l.lap_time) FILTER (WHERE", is_good_lap, "), 0),",
         // For the spread: SQLite may have been built without a square root
         "IFNULL(AVG(l.lap_time * l.lap_time) FILTER (WHERE", is_good_lap, "), 0), s.game, s.session_type,",
         layout_of_session,
         ", 0, 0 FROM sessions s LEFT JOIN laps l USING (session_id) WHERE s.imported_reference = 0 "
         "AND (?1 OR EXISTS (SELECT 1 FROM coaching_tips ct WHERE ct.session_id = s.session_id AND",
         tip_is_shown, ")) AND (?2 = '[]' OR s.game", in_list_2,
         ") GROUP BY s.session_id ORDER BY s.started_at DESC"},
        filter.without_tips, to_json(games)));
    if (filter.to_practise) {
        const auto some = TRY(get_sessions_to_practise(db));
        std::erase_if(sessions, [&](const SessionInfo& each) { return !some.contains(each.session_id); });
    }
    const auto wet = TRY(get_wet_sessions(db)), continued = TRY(get_continued_races(db));
    for (SessionInfo& session : sessions) {
        const double variance =
            session.consistency_std_dev - session.average_lap_time * session.average_lap_time;
        session.consistency_std_dev = std::sqrt(std::max(variance, 0.0));
        session.is_wet = wet.contains(session.session_id);
        session.is_continued = continued.contains(session.session_id);
    }
    return sessions;
}

Result<std::vector<std::string>> get_user_games(Database& db) {
    return db.rows<std::string>("SELECT DISTINCT game FROM sessions WHERE game IS NOT NULL ORDER BY game");
}

Result<std::vector<std::int64_t>> get_sessions_with_laps(Database& db, const TrackName& track,
                                                         const CarName& car, std::optional<bool> wet) {
    return db.rows<std::int64_t>({"SELECT DISTINCT session_id FROM sessions s JOIN laps l USING (session_id)",
                                  "WHERE s.track_name = ?1 AND IFNULL(l.car_name, s.car_name)", in_list_2,
                                  "AND IFNULL(s.game = ?3, 1) AND l.lap_time IS NOT NULL AND (?4 IS NULL OR",
                                  has_unknown_weather, "OR", is_wet_lap, "= ?4)"},
                                 names::resolve_track_alias(track.text).key,
                                 TRY(names_of_car(db, car.display_name())), db.last_game(), wet);
}

Result<bool> has_driven_layout(Database& db, const TrackName& track, std::string_view layout) {
    return db.row<bool>(
        "SELECT EXISTS (SELECT 1 FROM sessions s JOIN laps l USING (session_id) WHERE s.track_name = ?1 "
        "AND l.track_layout = ?2 AND l.lap_time > 0)",
        names::resolve_track_alias(track.text).key, layout);
}

Result<std::vector<SessionLapTimes>> get_improvement_history(Database& db, std::int64_t session_id) {
    std::vector<SessionLapTimes> sessions;
    const auto car =
        TRY(db.first_row<std::string>("SELECT car_name FROM sessions WHERE session_id = ?1", session_id));
    auto laps = TRY(
        db.query({"SELECT s.session_id, s.started_at, IFNULL(s.session_type = 10, 0), l.lap_time",
                  "FROM sessions this",
                  "JOIN sessions s USING (track_name) JOIN laps l ON l.session_id = s.session_id",
                  "WHERE this.session_id = ?1 AND s.game IS this.game AND s.imported_reference = 0",
                  "AND IFNULL(l.car_name, s.car_name)", in_list_2,
                  "AND l.track_layout IS (SELECT track_layout FROM laps WHERE session_id = ?1 LIMIT 1) AND",
                  is_good_lap, "AND NOT", began_slowly, "AND l.visited_pit_lane = 0 AND NOT", is_wet_lap,
                  "ORDER BY s.started_at, s.session_id, l.lap_number"},
                 session_id, TRY(names_of_car(db, car.value_or("")))));
    while (auto lap = TRY(laps.next<std::int64_t, std::int64_t, bool, float>())) {
        const auto& [session, started_at, is_race, lap_time] = *lap;
        if (sessions.empty() || sessions.back().session_id != session)
            sessions.push_back({session, started_at, is_race, {}});
        sessions.back().lap_times.push_back(lap_time);
    }
    return sessions;
}

}
