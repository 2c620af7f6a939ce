#include "database/corners/corner_performance.h"

namespace database {

constinit const Sql corner_performance_tables = R"sql(
CREATE TABLE IF NOT EXISTS corner_performance (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,         -- folded
    car_name TEXT NOT NULL,           -- as given
    corner_number INTEGER NOT NULL,   -- 0: parked, its section is not in the current file
    corner_name TEXT,
    section_count INTEGER,
    lap_id INTEGER,
    entry_speed REAL,
    apex_speed REAL,
    exit_speed REAL,
    brake_point_distance REAL,
    apex_distance REAL,
    gear_at_apex INTEGER NOT NULL DEFAULT 0,
    tc_activation_pct REAL,
    abs_activation_pct REAL,
    time_in_corner REAL,
    time_loss_vs_pb REAL,
    created_at INTEGER NOT NULL,
    front_load_ratio REAL NOT NULL DEFAULT 0,
    weight_transfer_variation REAL NOT NULL DEFAULT 0,
    slip_balance REAL NOT NULL DEFAULT 0,
    game TEXT,
    section_hash TEXT,
    corner_removed_at INTEGER,
    min_throttle REAL,
    peak_brake REAL,
    brake_seconds REAL,
    FOREIGN KEY (lap_id) REFERENCES laps(lap_id)
);
CREATE INDEX IF NOT EXISTS idx_corner_perf_lookup ON corner_performance(track_name, car_name, corner_number);
CREATE INDEX IF NOT EXISTS idx_corner_perf_recent
    ON corner_performance(track_name, car_name, corner_number, created_at DESC);

-- What each version of a track's section file called its sections.
CREATE TABLE IF NOT EXISTS section_name_history (
    track_name TEXT NOT NULL,  -- folded
    section_hash TEXT NOT NULL,
    corner_number INTEGER NOT NULL,
    corner_name TEXT NOT NULL,
    recorded_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, section_hash, corner_number)
);
)sql";

}
