#include "database/coaching/driver_history.h"

namespace database {

constinit const Sql driver_history_tables = R"sql(
CREATE TABLE IF NOT EXISTS driver_stats (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    first_session_date INTEGER NOT NULL,
    last_session_date INTEGER NOT NULL,
    total_sessions INTEGER NOT NULL DEFAULT 0,
    total_laps INTEGER NOT NULL DEFAULT 0,
    total_valid_laps INTEGER NOT NULL DEFAULT 0,
    total_driving_time_secs INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS driver_track_stats (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL UNIQUE,  -- as given
    first_session_date INTEGER NOT NULL,
    last_session_date INTEGER NOT NULL,
    session_count INTEGER NOT NULL DEFAULT 0,
    lap_count INTEGER NOT NULL DEFAULT 0,
    valid_lap_count INTEGER NOT NULL DEFAULT 0,
    best_lap_time REAL,
    last_pb_date INTEGER,
    last_pb_lap_time REAL,
    recent_focus_areas TEXT  -- of old files; nothing uses it
);
CREATE INDEX IF NOT EXISTS idx_driver_track_stats_track ON driver_track_stats(track_name);
)sql";

}
