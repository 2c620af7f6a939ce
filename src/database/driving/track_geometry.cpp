/*
 * Keeps one centre line for each track and game, and reads the recorded positions from which such
 * a line can be worked out. The stations are stored as a single JSON text, so they are written and
 * read as a whole. The lap ids that get_sampled_laps_for_track returns are what the queries by lap
 * take. These queries name tables of the samples schema, so their handle needs the samples file
 * attached.
 */
#include "database/driving/track_geometry.h"

#include "base/record/json.h"
#include "database/driving/lap_rules.h"

#include <cmath>

namespace database {

// The ON CONFLICT in save_track_geometry depends on UNIQUE (track, game): without it SQLite
// rejects that statement. IF NOT EXISTS leaves an existing table as it is, so a column added here
// does not reach older files.
constinit const Sql track_geometry_tables = R"sql(
CREATE TABLE IF NOT EXISTS track_geometry (
    geometry_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track TEXT NOT NULL,
    game TEXT NOT NULL,
    version INTEGER NOT NULL,
    lap_count INTEGER NOT NULL,
    track_length REAL NOT NULL,
    step_m REAL NOT NULL,
    updated_at INTEGER NOT NULL,
    stations_json TEXT NOT NULL,
    UNIQUE (track, game)
);
)sql";

Result<> save_track_geometry(Database& db, const TrackGeometry& geometry) {
    // A second save for the same track and game updates the row in place and so keeps its
    // geometry_id, where a REPLACE would delete the row and number a new one.
    return db.run(R"sql(
        INSERT INTO track_geometry (track, game, version, lap_count, track_length, step_m, updated_at, stations_json)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)
        ON CONFLICT (track, game) DO UPDATE SET version = excluded.version, lap_count = excluded.lap_count,
            track_length = excluded.track_length, step_m = excluded.step_m, updated_at = excluded.updated_at,
            stations_json = excluded.stations_json)sql",
                  geometry.track, geometry.game, geometry.version, geometry.lap_count, geometry.track_length,
                  geometry.step_m, geometry.updated_at, to_json(geometry.stations));
}

Result<std::optional<TrackGeometry>> get_track_geometry(Database& db, const TrackName& track,
                                                        std::string_view game) {
    // The second pair of parentheses keeps the commas between the template arguments from
    // splitting the argument of the macro.
    auto row = TRY((db.first_row<std::uint32_t, std::uint32_t, float, float, std::int64_t, std::string>(
        "SELECT version, lap_count, track_length, step_m, updated_at, stations_json FROM track_geometry "
        "WHERE track = ?1 AND game = ?2",
        track.text, game)));
    if (!row) return std::nullopt;
    auto& [version, lap_count, track_length, step_m, updated_at, stations] = *row;
    // Stations that cannot be parsed fail the whole call, so an empty answer means only that there
    // is no row.
    return TrackGeometry{.track = track.text,
                         .game = std::string(game),
                         .version = version,
                         .lap_count = lap_count,
                         .track_length = track_length,
                         .step_m = step_m,
                         .updated_at = updated_at,
                         .stations = TRY(from_json<std::vector<Station>>(stations))};
}

Result<std::vector<std::int64_t>> get_sampled_laps_for_track(Database& db, const TrackName& track,
                                                             std::optional<std::string_view> game) {
    // Without a game ?2 is bound as NULL and the first half of the OR lets every game through.
    // EXISTS asks for one sample with a position, so a lap appears once however many samples it
    // has.
    return db.rows<std::int64_t>(
        {"SELECT l.lap_id FROM laps l JOIN sessions s USING (session_id)",
         "WHERE s.track_name = ?1 AND (?2 IS NULL OR s.game = ?2) AND", is_good_lap, "AND NOT", began_slowly,
         "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id",
         "AND t.world_x IS NOT NULL) ORDER BY l.lap_time"},
        track.text, game);
}

Result<std::vector<DistancePosition>> get_lap_positions_by_distance(Database& db, std::int64_t lap_id) {
    // The height may be missing where x is known. It then reads as 0, which cannot be told from a
    // real height of 0.
    return db.readable_rows<DistancePosition>(
        "SELECT distance, world_x, IFNULL(world_y, 0), world_z FROM samples.telemetry_samples "
        "WHERE lap_id = ?1 AND world_x IS NOT NULL ORDER BY distance",
        lap_id);
}

Result<std::vector<WorldPoint>> get_opponent_world_points(Database& db, std::int64_t lap_id) {
    auto points = TRY(db.readable_rows<WorldPoint>(
        "SELECT world_x, IFNULL(world_y, 0), world_z FROM samples.opponent_samples WHERE lap_id = ?1",
        lap_id));
    // One infinite coordinate would spoil any sum or mean over the points, so (12, inf, 3) goes as
    // a whole. A missing height has already become 0 and stays.
    std::erase_if(points, [](const WorldPoint& p) {
        return !std::isfinite(p.x) || !std::isfinite(p.y) || !std::isfinite(p.z);
    });
    return points;
}

Result<std::int64_t> count_opponent_world_points(Database& db, std::span<const std::int64_t> lap_ids) {
    // One prepared statement is bound anew for each lap. It counts rows as stored, so the total
    // can exceed the number of points that get_opponent_world_points returns. An id given twice
    // counts twice, and no ids give 0.
    auto count = TRY(db.prepare("SELECT COUNT(*) FROM samples.opponent_samples WHERE lap_id = ?1"));
    std::int64_t points = 0;
    for (const std::int64_t lap_id : lap_ids) {
        TRY(count.bind(lap_id));
        points += TRY(count.next<std::int64_t>()).value_or(0);
    }
    return points;
}

}
