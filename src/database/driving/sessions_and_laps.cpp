#include "database/driving/sessions_and_laps.h"

namespace database {

constinit const Sql sessions_and_laps_tables = R"sql(
CREATE TABLE IF NOT EXISTS sessions (
    session_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,
    car_name TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    session_type INTEGER,  -- 10 and above are races
    game TEXT,
    app_version TEXT,
    polling_rate_hz REAL,
    total_race_laps INTEGER,
    imported_reference INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_sessions_track_car ON sessions(track_name, car_name);

-- A lap has a row from its start; while it is driven, lap_time is NULL.
CREATE TABLE IF NOT EXISTS laps (
    lap_id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    lap_number INTEGER NOT NULL,
    lap_time REAL,
    sector_1_time REAL,
    sector_2_time REAL,
    sector_3_time REAL,
    is_valid BOOLEAN DEFAULT 1,
    completed_at INTEGER,
    start_speed REAL DEFAULT 0.0,
    excluded_sector_mask INTEGER NOT NULL DEFAULT 0,
    visited_pit_lane INTEGER NOT NULL DEFAULT 0,
    excluded_from_coaching INTEGER NOT NULL DEFAULT 0,
    exclusion_reason TEXT,
    pinned INTEGER NOT NULL DEFAULT 0,  -- 1 keeps its samples when space runs short
    track_grip_min INTEGER,
    track_grip_max INTEGER,
    rain_intensity_max INTEGER,
    track_grip_is_surface INTEGER,
    track_layout TEXT,
    car_name TEXT,  -- NULL: that of the session
    FOREIGN KEY (session_id) REFERENCES sessions(session_id)
);
CREATE INDEX IF NOT EXISTS idx_laps_session ON laps(session_id);
CREATE INDEX IF NOT EXISTS idx_laps_sectors ON laps(session_id, sector_1_time, sector_2_time, sector_3_time);

CREATE TABLE IF NOT EXISTS tracks (
    track_id INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL UNIQUE,
    display_name TEXT NOT NULL,
    length REAL NOT NULL
);
)sql";

namespace {

// LapData
constexpr std::string_view lap_columns = R"sql(
    l.lap_id, l.lap_number,
    IFNULL(l.lap_time, 0.0), IFNULL(l.sector_1_time, 0.0), IFNULL(l.sector_2_time, 0.0), IFNULL(l.sector_3_time, 0.0),
    l.is_valid, l.lap_time IS NOT NULL AND l.completed_at IS NOT NULL, 0.0, IFNULL(l.start_speed, 0.0),
    IFNULL(l.visited_pit_lane, 0), IFNULL(l.excluded_from_coaching, 0), l.exclusion_reason,
    IFNULL(l.excluded_sector_mask, 0))sql";

constexpr std::string_view abandoned =
    "excluded_from_coaching = 1, exclusion_reason = 'abandoned', excluded_sector_mask = 0, is_valid = 0";

}

Result<> complete_lap(Database& db, std::int64_t lap_id, const CompletedLap& lap) {
    return db.run("UPDATE laps SET lap_time = ?2, completed_at = ?3, visited_pit_lane = ?4 WHERE lap_id = ?1",
                  lap_id, lap.lap_time, db.now(), lap.visited_pit_lane);
}

Result<> mark_lap_abandoned(Database& db, std::int64_t lap_id) {
    return db.run({"UPDATE laps SET", abandoned, "WHERE lap_id = ?1"}, lap_id);
}

Result<std::int64_t> sweep_open_laps(Database& db, std::optional<std::int64_t> current_session) {
    return db.change({"UPDATE laps SET", abandoned, "WHERE lap_time IS NULL AND session_id IS NOT ?1",
                      "AND NOT (exclusion_reason IS 'abandoned' AND is_valid = 0)"},
                     current_session);
}

Result<std::vector<LapData>> get_session_laps(Database& db, std::int64_t session_id) {
    return db.rows<LapData>(
        {"SELECT", lap_columns, "FROM laps l", "WHERE l.session_id = ?1 ORDER BY l.lap_number, l.lap_id"},
        session_id);
}

}
