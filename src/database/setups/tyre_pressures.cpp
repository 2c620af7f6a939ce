#include "database/setups/tyre_pressures.h"

namespace database {

constinit const Sql tyre_pressures_tables = R"sql(
CREATE TABLE IF NOT EXISTS tire_pressure_references (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    car TEXT NOT NULL,  -- as given, and so the track
    track TEXT NOT NULL,
    condition TEXT NOT NULL,       -- dry or wet
    reference_temp REAL NOT NULL,  -- Celsius
    cold_pressure_fl REAL NOT NULL,
    cold_pressure_fr REAL NOT NULL,
    cold_pressure_rl REAL NOT NULL,
    cold_pressure_rr REAL NOT NULL,
    hot_pressure_fl REAL NOT NULL,
    hot_pressure_fr REAL NOT NULL,
    hot_pressure_rl REAL NOT NULL,
    hot_pressure_rr REAL NOT NULL,
    target_hot_psi REAL NOT NULL,
    confidence REAL NOT NULL,
    calibrated_at INTEGER NOT NULL,
    rain_intensity INTEGER NOT NULL DEFAULT -1,
    fuel_load_l REAL,
    game TEXT
);
CREATE INDEX IF NOT EXISTS idx_pressure_ref_lookup ON tire_pressure_references(car, track, condition);
CREATE UNIQUE INDEX IF NOT EXISTS idx_pressure_ref_unique_game
    ON tire_pressure_references(car, track, condition, IFNULL(game, ''));

-- Why a wheel's pressure was changed or left. For reading by people: nothing in the program may rely on it.
CREATE TABLE IF NOT EXISTS pressure_decisions (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    recorded_at INTEGER NOT NULL,
    game TEXT NOT NULL,
    car TEXT NOT NULL,
    track TEXT NOT NULL,
    condition TEXT NOT NULL,
    wheel INTEGER NOT NULL,  -- 0 FL, 1 FR, 2 RL, 3 RR
    outcome TEXT NOT NULL,
    observed_hot_mean REAL NOT NULL,
    target REAL NOT NULL,
    deviation REAL NOT NULL,
    band REAL NOT NULL,
    cold_pressure REAL NOT NULL,
    ambient_temp INTEGER,
    track_temp INTEGER,
    session_id INTEGER
);
CREATE INDEX IF NOT EXISTS idx_pressure_decisions_combo ON pressure_decisions(game, car, track, condition);
)sql";

}
