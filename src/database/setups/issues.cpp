#include "database/setups/issues.h"

namespace database {

constinit const Sql issues_tables = R"sql(
CREATE TABLE IF NOT EXISTS setups (
    setup_id INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL,
    game TEXT NOT NULL,
    car_name TEXT NOT NULL,
    track_name TEXT NOT NULL,
    source TEXT NOT NULL DEFAULT 'imported',
    file_path TEXT,
    notes TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    ambient_temp REAL,
    track_temp REAL,
    pressure_fl REAL,
    pressure_fr REAL,
    pressure_rl REAL,
    pressure_rr REAL,
    tc_level INTEGER,
    tc2_level INTEGER,
    abs_level INTEGER,
    ecu_map INTEGER,
    brake_bias REAL,
    arb_front INTEGER,
    arb_rear INTEGER,
    preload INTEGER,
    camber_fl REAL,
    camber_fr REAL,
    camber_rl REAL,
    camber_rr REAL,
    toe_fl REAL,
    toe_fr REAL,
    toe_rl REAL,
    toe_rr REAL,
    ride_height_front REAL,
    ride_height_rear REAL,
    splitter INTEGER,
    rear_wing INTEGER,
    fuel_load REAL,
    tyre_compound INTEGER,
    UNIQUE (game, car_name, track_name, name)
);
CREATE INDEX IF NOT EXISTS idx_setups_car_track ON setups(game, car_name, track_name);
CREATE INDEX IF NOT EXISTS idx_setups_conditions
    ON setups(game, car_name, track_name, ambient_temp, track_temp);

CREATE TABLE IF NOT EXISTS setup_issues (
    issue_id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    setup_id INTEGER,
    issue_type TEXT NOT NULL,
    severity TEXT NOT NULL,  -- low, medium, high or critical
    category TEXT NOT NULL,
    affected_area TEXT NOT NULL,
    description TEXT NOT NULL,     -- keys of texts, as the next
    recommendation TEXT NOT NULL,
    telemetry_evidence TEXT,
    created_at INTEGER NOT NULL,
    acknowledged INTEGER DEFAULT 0,
    unachievable_at INTEGER,  -- the parameter stood at its limit already
    rules_version INTEGER NOT NULL DEFAULT 0,
    skip_count INTEGER NOT NULL DEFAULT 0,  -- exports in a row that refused it
    last_skip_reason TEXT,
    evaluated_at INTEGER,
    superseded_at INTEGER,
    confidence INTEGER NOT NULL DEFAULT 0,
    lap_number INTEGER,
    applied_at INTEGER,
    applied_to_setup TEXT,
    source TEXT NOT NULL DEFAULT 'telemetry',
    action_json TEXT,
    applied_session_id INTEGER,
    applied_action_json TEXT,
    applied_parameter TEXT,
    applied_before REAL,
    applied_after REAL,
    applied_clamped INTEGER,
    applied_range_min REAL,
    applied_range_max REAL,
    applied_filed INTEGER,
    pass_index INTEGER NOT NULL DEFAULT 0,  -- five laps each
    FOREIGN KEY (session_id) REFERENCES sessions(session_id),
    FOREIGN KEY (setup_id) REFERENCES setups(setup_id)
);
CREATE INDEX IF NOT EXISTS idx_setup_issues_session ON setup_issues(session_id);
CREATE INDEX IF NOT EXISTS idx_setup_issues_type ON setup_issues(issue_type, category);
CREATE UNIQUE INDEX IF NOT EXISTS idx_setup_issues_unique_per_pass
    ON setup_issues(session_id, source, issue_type, category, affected_area, pass_index);
)sql";

}
