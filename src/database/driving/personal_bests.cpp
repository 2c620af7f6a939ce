#include "database/driving/personal_bests.h"

namespace database {

constinit const Sql personal_bests_tables = R"sql(
CREATE TABLE IF NOT EXISTS personal_bests (
    pb_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,  -- folded
    car_name TEXT NOT NULL,    -- canonical key of the display name
    best_lap_time REAL NOT NULL,
    best_sector_1 REAL,
    best_sector_2 REAL,
    best_sector_3 REAL,
    lap_id INTEGER NOT NULL,
    achieved_at INTEGER NOT NULL,
    session_type INTEGER,
    is_wet INTEGER NOT NULL DEFAULT 0,
    game TEXT,
    track_layout TEXT
);
CREATE INDEX IF NOT EXISTS idx_pb_track_car ON personal_bests(track_name, car_name);
CREATE INDEX IF NOT EXISTS idx_pb_track_car_session ON personal_bests(track_name, car_name, session_type);
CREATE UNIQUE INDEX IF NOT EXISTS idx_pb_unique_track_car_session_wet_game_layout ON personal_bests(
    track_name, car_name, IFNULL(session_type, -1), is_wet, IFNULL(game, ''), IFNULL(track_layout, ''));
)sql";

Result<std::vector<std::int64_t>> get_best_sector_lap_ids(Database& db) {
    // Two sectors of exactly the same time were copied from one another by an earlier version.
    constexpr std::string_view fastest = R"sql(
        SELECT lap_id FROM (
            SELECT l.lap_id, ROW_NUMBER() OVER (PARTITION BY s.track_name, s.car_name, s.game ORDER BY l.{0}) AS place
            FROM laps l JOIN sessions s USING (session_id)
            WHERE l.{0} >= 2.0 AND l.{0} < l.lap_time AND l.is_valid = 1
                AND (l.excluded_from_coaching = 0 OR l.exclusion_reason IN ('pit_lap', 'first_lap'))
                AND IFNULL(abs(l.sector_2_time - l.sector_1_time) >= 0.0005, 1)
                AND IFNULL(abs(l.sector_3_time - l.sector_2_time) >= 0.0005, 1))
        WHERE place = 1)sql";
    return db.rows<std::int64_t>(Sql::assembled(
        fmt::format("{} UNION {} UNION {}", fmt::format(fastest, "sector_1_time"),
                    fmt::format(fastest, "sector_2_time"), fmt::format(fastest, "sector_3_time"))));
}

}
