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

}
