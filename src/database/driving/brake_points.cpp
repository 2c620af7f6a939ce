#include "database/driving/brake_points.h"

namespace database {

constinit const Sql brake_points_tables = R"sql(
CREATE TABLE IF NOT EXISTS brake_points (
    bp_id INTEGER PRIMARY KEY AUTOINCREMENT,
    lap_id INTEGER NOT NULL,
    distance REAL NOT NULL,  -- metres along the lap
    speed REAL NOT NULL,     -- km/h
    brake_pressure REAL NOT NULL,
    FOREIGN KEY (lap_id) REFERENCES laps(lap_id)
);
CREATE INDEX IF NOT EXISTS idx_brake_points_lap ON brake_points(lap_id);

CREATE TABLE IF NOT EXISTS brake_release_points (
    brp_id INTEGER PRIMARY KEY AUTOINCREMENT,
    lap_id INTEGER NOT NULL,
    distance REAL NOT NULL,
    speed REAL NOT NULL,
    peak_pressure REAL NOT NULL,
    brake_duration REAL NOT NULL,
    FOREIGN KEY (lap_id) REFERENCES laps(lap_id)
);
CREATE INDEX IF NOT EXISTS idx_brake_release_points_lap ON brake_release_points(lap_id);
)sql";

}
