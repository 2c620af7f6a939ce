#include "database/setups/history.h"

namespace database {

constinit const Sql history_tables = R"sql(
-- Averages over every session of a car, track, condition, game and layout. NULL means never measured.
CREATE TABLE IF NOT EXISTS setup_telemetry_history (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    car TEXT NOT NULL,            -- display name of the canonical key
    track TEXT NOT NULL,          -- folded
    condition_key TEXT NOT NULL,  -- session type, weather, compound
    avg_hot_pressure_fl REAL DEFAULT 0.0,
    avg_hot_pressure_fr REAL DEFAULT 0.0,
    avg_hot_pressure_rl REAL DEFAULT 0.0,
    avg_hot_pressure_rr REAL DEFAULT 0.0,
    avg_pressure_gain_fl REAL DEFAULT 0.0,
    avg_pressure_gain_fr REAL DEFAULT 0.0,
    avg_pressure_gain_rl REAL DEFAULT 0.0,
    avg_pressure_gain_rr REAL DEFAULT 0.0,
    avg_tire_temp_fl REAL DEFAULT 0.0,
    avg_tire_temp_fr REAL DEFAULT 0.0,
    avg_tire_temp_rl REAL DEFAULT 0.0,
    avg_tire_temp_rr REAL DEFAULT 0.0,
    avg_brake_temp_fl REAL DEFAULT 0.0,
    avg_brake_temp_fr REAL DEFAULT 0.0,
    avg_brake_temp_rl REAL DEFAULT 0.0,
    avg_brake_temp_rr REAL DEFAULT 0.0,
    lockup_rate_front REAL DEFAULT 0.0,  -- this and the next: events a lap
    lockup_rate_rear REAL DEFAULT 0.0,
    tc_activation_rate REAL DEFAULT 0.0,
    abs_activation_rate REAL DEFAULT 0.0,
    understeer_rate REAL DEFAULT 0.0,
    oversteer_rate REAL DEFAULT 0.0,
    understeer_rate_low REAL,
    understeer_rate_mid REAL,
    understeer_rate_high REAL,
    oversteer_rate_low REAL,
    oversteer_rate_mid REAL,
    oversteer_rate_high REAL,
    understeer_rate_no_abs REAL,
    understeer_rate_low_no_abs REAL,
    understeer_rate_high_no_abs REAL,
    oversteer_rate_no_tc REAL,
    oversteer_rate_low_no_tc REAL,
    oversteer_rate_high_no_tc REAL,
    wheelspin_rate REAL DEFAULT 0.0,
    avg_lateral_g REAL DEFAULT 0.0,
    avg_braking_g REAL DEFAULT 0.0,
    total_laps INTEGER DEFAULT 0,
    total_sessions INTEGER DEFAULT 0,
    last_updated INTEGER NOT NULL,
    avg_corner_entry_speed REAL DEFAULT 0.0,
    avg_apex_speed REAL DEFAULT 0.0,
    avg_corner_exit_speed REAL DEFAULT 0.0,
    avg_min_corner_speed REAL DEFAULT 0.0,
    avg_front_load_ratio REAL DEFAULT 0.5,
    avg_weight_transfer_variation REAL DEFAULT 0.0,
    avg_overlap_time REAL DEFAULT 0.0,
    avg_overlap_events REAL DEFAULT 0.0,
    avg_steering_correlation REAL DEFAULT 0.0,
    avg_steering_smoothness REAL DEFAULT 50.0,
    avg_steering_response_delay_ms REAL DEFAULT 0.0,
    steering_response_delay_samples INTEGER DEFAULT 0,
    avg_oscillation_front_mm_s2 REAL DEFAULT 0.0,
    avg_oscillation_rear_mm_s2 REAL DEFAULT 0.0,
    oscillation_samples INTEGER DEFAULT 0,
    peak_kerb_impact_severity REAL DEFAULT 0.0,
    avg_kerb_impact_severity REAL DEFAULT 0.0,
    kerb_severity_samples INTEGER DEFAULT 0,
    kerb_jolt_full_scale_ms2 REAL,
    last_session_id TEXT,
    avg_fuel_per_lap REAL DEFAULT 0.0,  -- litres
    min_fuel_per_lap REAL DEFAULT 0.0,
    max_fuel_per_lap REAL DEFAULT 0.0,
    fuel_consumption_samples INTEGER DEFAULT 0,
    game TEXT,
    app_version TEXT,
    track_layout TEXT,
    aid_rates_debounced INTEGER
);
CREATE INDEX IF NOT EXISTS idx_setup_history_lookup ON setup_telemetry_history(car, track);
CREATE INDEX IF NOT EXISTS idx_setup_history_condition ON setup_telemetry_history(car, track, condition_key);
-- Not a key of the table, in which every NULL would be a value of its own.
CREATE UNIQUE INDEX IF NOT EXISTS idx_setup_history_unique_game
    ON setup_telemetry_history(car, track, condition_key, IFNULL(game, ''), IFNULL(track_layout, ''));
)sql";

}
