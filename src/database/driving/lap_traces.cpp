/*
 * Reads recorded laps back as rows for the pages: map lines, traces with pedals and gear,
 * opponents, lap lists and drill data. Queries name the samples tables through the `samples.`
 * prefix, so the handle must have that database attached. Rows are turned into structs by
 * position, so the column order of a SELECT has to follow the field order in the struct's
 * description. A failed query ends the function and passes its error to the caller.
 */
#include "database/driving/lap_traces.h"

#include "database/driving/lap_rules.h"
#include "database/driving/sessions_and_laps.h"
#include "names/games.h"
#include "names/raceroom_cars.h"

#include <algorithm>

namespace database {
namespace {

// Fills LapTraceSample from speed to gear, in that order, with 0 for whatever was not recorded. It
// ends inside the WHERE clause, so a caller may only append a further AND or an ORDER BY.
constexpr std::string_view inputs =  // after time and place
    "IFNULL(speed, 0), IFNULL(throttle, 0), IFNULL(brake, 0), IFNULL(tc, 0), IFNULL(abs, 0), IFNULL(gear, 0) "
    "FROM samples.telemetry_samples WHERE lap_id = ?1";

// Trucks count half gears.
Result<std::vector<LapTraceSample>> with_known_gears(Database& db, std::int64_t lap_id,
                                                     std::vector<LapTraceSample> trace) {
    const auto driven = TRY((db.first_row<std::string, std::string>(
        "SELECT IFNULL(s.game, ''), s.car_name FROM laps l JOIN sessions s USING (session_id) "
        "WHERE l.lap_id = ?1",
        lap_id)));
    // A lap without a session row keeps its gears as recorded; that is no error.
    if (!driven) return trace;
    const auto& [game, car] = *driven;
    for (LapTraceSample& sample : trace)
        sample.gear = names::normalize_truck_gear(names::game_id_from_str(game), car, sample.gear);
    return trace;
}

}

// Samples without a world_x are left out, otherwise the line would have points without a place.
Result<std::vector<MapPoint>> get_lap_map_points(Database& db, std::int64_t lap_id) {
    return db.rows<MapPoint>(
        "SELECT world_x, world_z, speed, distance FROM samples.telemetry_samples "
        "WHERE lap_id = ?1 AND world_x IS NOT NULL ORDER BY timestamp",
        lap_id);
}

// A missing height becomes 0, but a sample without world_x is dropped, since it cannot be drawn.
Result<std::vector<LapTraceSample>> get_lap_trace_3d(Database& db, std::int64_t lap_id) {
    return with_known_gears(
        db, lap_id,
        TRY(db.rows<LapTraceSample>({"SELECT timestamp, distance, world_x, IFNULL(world_y, 0), world_z,",
                                     inputs, "AND world_x IS NOT NULL ORDER BY timestamp"},
                                    lap_id)));
}

// The three literal zeros stand in for x, y and z, so that the shared input columns still land in
// the right fields.
Result<std::vector<LapTraceSample>> get_lap_inputs(Database& db, std::int64_t lap_id) {
    return with_known_gears(
        db, lap_id,
        TRY(db.rows<LapTraceSample>({"SELECT timestamp, distance, 0, 0, 0,", inputs, "ORDER BY timestamp"},
                                    lap_id)));
}

// The LEFT JOIN keeps opponents nothing more is known of; their number and name stay empty.
Result<std::vector<OpponentTrace3d>> get_lap_opponents_3d(Database& db, std::int64_t lap_id) {
    using MaybeText = std::optional<std::string>;
    std::vector<OpponentTrace3d> traces;
    for (auto& [id, point, number, name] :
         TRY(db.readable_rows<std::int32_t, OpponentPoint3d, MaybeText, MaybeText>(
             "SELECT o.opponent_id, o.timestamp, o.world_x, IFNULL(o.world_y, 0), o.world_z, o.heading, "
             "m.car_number, m.name FROM samples.opponent_samples o "
             "LEFT JOIN samples.opponent_meta m USING (lap_id, opponent_id) "
             "WHERE o.lap_id = ?1 ORDER BY o.opponent_id, o.timestamp",
             lap_id))) {
        // Sorting by opponent first puts each one's rows together, so comparing with the last
        // trace is enough. Rows with ids 3, 3, 7 give two traces, of two points and one. Without
        // that order an opponent would be split over several traces.
        if (traces.empty() || traces.back().opponent_id != id)
            traces.push_back({id, std::move(number), std::move(name), {}});
        traces.back().points.push_back(point);
    }
    return traces;
}

Result<std::vector<DistanceSpeed>> get_lap_speed_by_distance(Database& db, std::int64_t lap_id) {
    return db.rows<DistanceSpeed>(
        "SELECT distance, speed, timestamp FROM samples.telemetry_samples WHERE lap_id = ?1 "
        "ORDER BY distance",
        lap_id);
}

// A lap counts as a pit lap if it visited the pit lane or began slowly. One sample with a place is
// enough for a lap to be listed.
Result<std::vector<LapOption>> get_session_lap_options(Database& db, std::int64_t session_id) {
    return db.rows<LapOption>(
        {"SELECT l.lap_id, l.lap_number, IFNULL(l.lap_time, 0), IFNULL(l.is_valid, 0),",
         "l.visited_pit_lane = 1 OR", began_slowly, "FROM laps l WHERE l.session_id = ?1",
         "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id AND t.world_x IS "
         "NOT NULL) ORDER BY l.lap_id"},
        session_id);
}

// The inner query counts laps per session, and the window then sums those counts per track and
// game. Sessions of 3 and 4 laps on one track both get 7 and pass a minimum of 5. That sum takes
// every lap with samples, while good_laps takes only good ones with a place, so a listed session
// may have none. A track geometry built from enough laps also lets a session in.
Result<std::vector<ViewerTarget>> list_viewer_targets(Database& db, std::int64_t least_laps) {
    return db.rows<ViewerTarget>(
        {"SELECT session_id, track_name, game, started_at, good_laps, session_type FROM (",
         "SELECT s.*, SUM(COUNT(*)) OVER (PARTITION BY s.track_name, s.game) AS laps_of_track,",
         "COUNT(*) FILTER (WHERE", is_good_lap, "AND NOT", began_slowly,
         "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id AND t.world_x IS "
         "NOT NULL)) AS good_laps FROM sessions s JOIN laps l USING (session_id)",
         "WHERE s.game <> ''",
         "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id)",
         "GROUP BY s.session_id) s WHERE laps_of_track >= ?1 OR EXISTS (SELECT 1 FROM track_geometry g",
         "WHERE g.track = s.track_name AND g.game = s.game AND g.lap_count >= ?1) ORDER BY started_at DESC"},
        least_laps);
}

Result<DrillSession> get_session_lap_traces(Database& db, std::int64_t session_id) {
    constexpr std::size_t most_laps = 20;
    DrillSession session{.session_id = session_id};
    std::tie(session.track, session.car, session.game) =
        TRY((db.row<std::string, std::string, std::optional<std::string>>(
            "SELECT track_name, car_name, game FROM sessions WHERE session_id = ?1", session_id)));
    auto laps = TRY(get_session_laps(db, session_id));
    // Filter, sort, then cut: in another order slow or unclean laps could take up places among the
    // 20. Laps of equal time stay in the order they were read.
    std::erase_if(laps, [](const LapData& lap) { return !lap.is_completed || !is_clean_timed_lap(lap); });
    std::ranges::stable_sort(laps, {}, &LapData::lap_time);
    if (laps.size() > most_laps) laps.resize(most_laps);
    // Samples from the pits, invalid ones and those without pedals are skipped, so a lap's points
    // may have gaps in time. A lap left with no points is still returned.
    for (const LapData& lap : laps)
        session.laps.push_back(
            {lap.lap_id, lap.lap_time,
             TRY(db.rows<DrillPoint>(
                 "SELECT timestamp, distance, IFNULL(world_x, 0), IFNULL(world_y, 0), IFNULL(world_z, 0), "
                 "speed, brake, throttle, tc FROM samples.telemetry_samples "
                 "WHERE lap_id = ?1 AND brake IS NOT NULL AND throttle IS NOT NULL AND is_valid = 1 "
                 "AND IFNULL(is_in_pit_lane, 0) = 0 AND IFNULL(is_in_pit, 0) = 0 ORDER BY timestamp",
                 lap.lap_id))});
    return session;
}

}
