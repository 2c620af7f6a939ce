#include "database/setups/snapshots.h"

namespace database {

constinit const Sql snapshots_tables = R"sql(
-- Four wheels in one text are "quads", in the order FL, FR, RL, RR.
CREATE TABLE IF NOT EXISTS setup_snapshots (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    car TEXT NOT NULL,    -- as given
    track TEXT NOT NULL,  -- folded
    session_id TEXT,      -- the number as a text
    session_type TEXT NOT NULL,
    weather TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    setup_hash TEXT NOT NULL,
    is_proposal INTEGER NOT NULL DEFAULT 0,
    rear_wing INTEGER DEFAULT 0,
    splitter INTEGER DEFAULT 0,
    camber TEXT,
    toe TEXT,
    caster_lf INTEGER DEFAULT 0,
    caster_rf INTEGER DEFAULT 0,
    steer_ratio INTEGER DEFAULT 0,
    tc1 INTEGER DEFAULT 0,
    tc2 INTEGER DEFAULT 0,
    abs INTEGER DEFAULT 0,
    ecu_map INTEGER DEFAULT 0,
    arb_front INTEGER DEFAULT 0,
    arb_rear INTEGER DEFAULT 0,
    wheel_rate TEXT,
    bump_stop_rate TEXT,
    bump_stop_range TEXT,
    ride_height TEXT,
    bump_slow TEXT,
    bump_fast TEXT,
    rebound_slow TEXT,
    rebound_fast TEXT,
    brake_duct_front INTEGER DEFAULT 0,
    brake_duct_rear INTEGER DEFAULT 0,
    brake_bias REAL DEFAULT 0.0,
    brake_torque INTEGER DEFAULT 100,
    brake_pad_front INTEGER DEFAULT 0,
    brake_pad_rear INTEGER DEFAULT 0,
    diff_preload INTEGER DEFAULT 0,
    tire_pressures TEXT,
    fuel_load REAL DEFAULT 0.0,
    tyre_set INTEGER DEFAULT 0,
    avg_lap_time REAL,  -- of a setup that was driven, as the other times
    best_lap_time REAL,
    total_laps INTEGER DEFAULT 0,
    wheelspin_rate REAL DEFAULT 0.0,
    applied_fingerprint TEXT,
    median_lap_time REAL,
    lap_spread REAL,
    zero_quads_recorded INTEGER,
    UNIQUE (car, track, session_id, setup_hash, is_proposal)
);
)sql";

}
