#include "database/driving/lap_samples.h"

namespace database {

constinit const Sql lap_samples_tables = R"sql(
CREATE TABLE IF NOT EXISTS telemetry_samples (
    sample_id INTEGER PRIMARY KEY AUTOINCREMENT,
    lap_id INTEGER NOT NULL,
    timestamp REAL NOT NULL,
    distance INTEGER NOT NULL,
    speed REAL NOT NULL,
    gear INTEGER,
    brake REAL,
    throttle REAL,
    sector_index INTEGER,
    last_sector_time INTEGER,
    is_valid BOOLEAN DEFAULT 1,
    tyre_temp_fl REAL,
    tyre_temp_fr REAL,
    tyre_temp_rl REAL,
    tyre_temp_rr REAL,
    fuel REAL,
    rpms REAL,
    steer_angle REAL,
    tc REAL,
    g_lat REAL,
    g_lon REAL,
    brake_temp_fl REAL,
    brake_temp_fr REAL,
    brake_temp_rl REAL,
    brake_temp_rr REAL,
    world_x REAL,
    world_y REAL,
    world_z REAL,
    abs REAL,
    slip_balance REAL,  -- positive: the rear wheels slip more
    lockup INTEGER,
    wheelspin INTEGER,
    is_off_track INTEGER,
    is_in_pit_lane INTEGER,
    is_in_pit INTEGER,
    suspension_travel_fl REAL,
    suspension_travel_fr REAL,
    suspension_travel_rl REAL,
    suspension_travel_rr REAL,
    slip_angle_fl REAL,
    slip_angle_fr REAL,
    slip_angle_rl REAL,
    slip_angle_rr REAL,
    wheel_slip_fl REAL,
    wheel_slip_fr REAL,
    wheel_slip_rl REAL,
    wheel_slip_rr REAL,
    vert_accel_ms2 REAL,
    gap_to_ahead_s REAL,
    gap_to_behind_s REAL,
    gap_to_ahead_raw_s REAL,
    gap_to_behind_raw_s REAL,
    slip_ratio_fl REAL,
    slip_ratio_fr REAL,
    slip_ratio_rl REAL,
    slip_ratio_rr REAL,
    kerb_vibration REAL
);
CREATE INDEX IF NOT EXISTS idx_telemetry_lap ON telemetry_samples(lap_id);

-- A row for each opponent in each recorded frame; lap_id and timestamp are the player's.
CREATE TABLE IF NOT EXISTS opponent_samples (
    sample_id INTEGER PRIMARY KEY AUTOINCREMENT,
    lap_id INTEGER NOT NULL,
    timestamp REAL NOT NULL,
    opponent_id INTEGER NOT NULL,
    spline REAL,
    world_x REAL NOT NULL,
    world_y REAL,
    world_z REAL NOT NULL,
    heading REAL,
    speed REAL
);
CREATE INDEX IF NOT EXISTS idx_opponent_lap ON opponent_samples(lap_id);

CREATE TABLE IF NOT EXISTS opponent_meta (
    lap_id INTEGER NOT NULL,
    opponent_id INTEGER NOT NULL,
    car_number TEXT,
    name TEXT,
    car_model TEXT,
    PRIMARY KEY (lap_id, opponent_id)
);
)sql";

}
