/*
 * The header builds a main database file as an old installation would have left it, so that tests
 * can check the upgrade on real tables. The function opens the file in the given folder, runs the
 * schema script, stamps the version number and hands back the open connection. The script is the
 * same for whatever number is passed, so the stamp alone tells the versions apart. Here
 * telemetry_samples is a table of the main file, whereas the current store keeps its samples in a
 * separate file that is attached as "samples".
 */
#pragma once
#include "database/store.h"

// The tables of the first version that users still have files of, before any upgrade.
inline constexpr database::Sql oldest_tables = R"sql(
CREATE TABLE sessions (session_id INTEGER PRIMARY KEY AUTOINCREMENT, track_name TEXT NOT NULL, car_name TEXT NOT NULL,
    started_at INTEGER NOT NULL);
CREATE TABLE laps (lap_id INTEGER PRIMARY KEY AUTOINCREMENT, session_id INTEGER NOT NULL, lap_number INTEGER NOT NULL,
    lap_time REAL, sector_1_time REAL, sector_2_time REAL, sector_3_time REAL, is_valid BOOLEAN DEFAULT 1,
    completed_at INTEGER, start_speed REAL DEFAULT 0.0, FOREIGN KEY (session_id) REFERENCES sessions(session_id));
CREATE INDEX idx_laps_session ON laps(session_id);
CREATE TABLE telemetry_samples (sample_id INTEGER PRIMARY KEY AUTOINCREMENT, lap_id INTEGER NOT NULL);
CREATE INDEX idx_telemetry_lap ON telemetry_samples(lap_id);
CREATE TABLE personal_bests (pb_id INTEGER PRIMARY KEY AUTOINCREMENT, track_name TEXT NOT NULL, car_name TEXT NOT NULL,
    best_lap_time REAL NOT NULL, best_sector_1 REAL, best_sector_2 REAL, best_sector_3 REAL, lap_id INTEGER NOT NULL,
    achieved_at INTEGER NOT NULL, UNIQUE(track_name, car_name));
CREATE TABLE tracks (track_id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL UNIQUE, display_name TEXT NOT NULL,
    length REAL NOT NULL);
CREATE TABLE corner_performance (id INTEGER PRIMARY KEY AUTOINCREMENT, track_name TEXT NOT NULL, car_name TEXT NOT NULL,
    corner_number INTEGER NOT NULL, lap_id INTEGER, entry_speed REAL, apex_speed REAL, exit_speed REAL,
    brake_point_distance REAL, tc_activation_pct REAL, abs_activation_pct REAL, time_in_corner REAL,
    time_loss_vs_pb REAL, created_at INTEGER NOT NULL, FOREIGN KEY (lap_id) REFERENCES laps(lap_id));
CREATE TABLE mistakes (id INTEGER PRIMARY KEY AUTOINCREMENT, session_id INTEGER NOT NULL, lap_id INTEGER,
    lap_number INTEGER, corner_number INTEGER, mistake_type TEXT NOT NULL, severity REAL NOT NULL, distance REAL,
    speed REAL, timestamp REAL NOT NULL, impact_magnitude REAL, description TEXT, created_at INTEGER NOT NULL);
CREATE TABLE coaching_tips (tip_id INTEGER PRIMARY KEY AUTOINCREMENT, session_id INTEGER NOT NULL, lap_number INTEGER,
    category TEXT, coaching_level INTEGER NOT NULL, priority INTEGER NOT NULL, text TEXT NOT NULL, reason TEXT,
    corner_id TEXT, fingerprint INTEGER NOT NULL, status TEXT NOT NULL DEFAULT 'queued', skip_reason TEXT,
    enqueue_time REAL NOT NULL, played_time REAL, created_at INTEGER NOT NULL);
CREATE TABLE user_goals (track_name TEXT NOT NULL, car_name TEXT NOT NULL, target_lap_time REAL NOT NULL,
    set_at INTEGER NOT NULL, PRIMARY KEY (track_name, car_name));
CREATE TABLE setup_issues (issue_id INTEGER PRIMARY KEY AUTOINCREMENT, session_id INTEGER NOT NULL, setup_id INTEGER,
    issue_type TEXT NOT NULL, severity TEXT NOT NULL, category TEXT NOT NULL, affected_area TEXT NOT NULL,
    description TEXT NOT NULL, recommendation TEXT NOT NULL, telemetry_evidence TEXT, created_at INTEGER NOT NULL,
    acknowledged INTEGER DEFAULT 0);
CREATE TABLE setup_telemetry_history (id INTEGER PRIMARY KEY AUTOINCREMENT, car TEXT NOT NULL, track TEXT NOT NULL,
    condition_key TEXT NOT NULL,
    avg_hot_pressure_fl REAL DEFAULT 0.0, avg_hot_pressure_fr REAL DEFAULT 0.0, avg_hot_pressure_rl REAL DEFAULT 0.0,
    avg_hot_pressure_rr REAL DEFAULT 0.0, avg_pressure_gain_fl REAL DEFAULT 0.0, avg_pressure_gain_fr REAL DEFAULT 0.0,
    avg_pressure_gain_rl REAL DEFAULT 0.0, avg_pressure_gain_rr REAL DEFAULT 0.0, total_laps INTEGER DEFAULT 0,
    total_sessions INTEGER DEFAULT 0, last_updated INTEGER NOT NULL, last_setup_hash TEXT,
    UNIQUE(car, track, condition_key));
CREATE INDEX idx_setup_history_hash ON setup_telemetry_history(last_setup_hash);
CREATE TABLE tire_pressure_references (id INTEGER PRIMARY KEY AUTOINCREMENT, car TEXT NOT NULL, track TEXT NOT NULL,
    condition TEXT NOT NULL, reference_temp REAL NOT NULL, cold_pressure_fl REAL NOT NULL, cold_pressure_fr REAL NOT NULL,
    cold_pressure_rl REAL NOT NULL, cold_pressure_rr REAL NOT NULL, hot_pressure_fl REAL NOT NULL,
    hot_pressure_fr REAL NOT NULL, hot_pressure_rl REAL NOT NULL, hot_pressure_rr REAL NOT NULL,
    target_hot_psi REAL NOT NULL, confidence REAL NOT NULL, calibrated_at INTEGER NOT NULL, "what's ""new""" TEXT,
    UNIQUE(car, track, condition));
CREATE TABLE electronics_preferences (id INTEGER PRIMARY KEY AUTOINCREMENT, track_name TEXT NOT NULL,
    car_name TEXT NOT NULL, weather TEXT NOT NULL, session_type TEXT NOT NULL, tc INTEGER NOT NULL, abs INTEGER NOT NULL,
    updated_at INTEGER NOT NULL, UNIQUE(track_name, car_name, weather, session_type));
CREATE TABLE learned_corners (track_name TEXT NOT NULL, layout TEXT NOT NULL DEFAULT '', corner_number INTEGER NOT NULL,
    distance_entry INTEGER NOT NULL, distance_apex INTEGER NOT NULL, distance_exit INTEGER NOT NULL,
    entry_speed REAL NOT NULL, apex_speed REAL NOT NULL, peak_speed REAL, corner_type TEXT NOT NULL,
    direction TEXT NOT NULL, gear_at_apex INTEGER NOT NULL, learned_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, layout, corner_number));
CREATE TABLE learned_corner_epochs (track_name TEXT NOT NULL, game TEXT NOT NULL DEFAULT '',
    first_learned_at INTEGER NOT NULL, PRIMARY KEY (track_name, game));
CREATE TABLE learned_corner_laps (id INTEGER PRIMARY KEY AUTOINCREMENT, track_name TEXT NOT NULL,
    layout TEXT NOT NULL DEFAULT '', lap_id INTEGER NOT NULL, apexes TEXT NOT NULL, recorded_at INTEGER NOT NULL);
CREATE TABLE driver_struggle_areas (id INTEGER PRIMARY KEY AUTOINCREMENT, track_name TEXT NOT NULL,
    corner_name TEXT NOT NULL, issue_type TEXT NOT NULL, session_count INTEGER NOT NULL DEFAULT 1,
    first_detected INTEGER NOT NULL, last_detected INTEGER NOT NULL, resolved INTEGER NOT NULL DEFAULT 0, notes TEXT,
    UNIQUE(track_name, corner_name, issue_type));
CREATE TABLE coaching_focus_outcomes (focus_id INTEGER PRIMARY KEY);
)sql";

// A file of an earlier version, to be filled with rows before the program opens it.
inline database::Connection old_file(const StoreFolder& folder, int version) {
    using database::Sql;
    // Only the main file is opened, and it is created if it is missing. A caller whose folder
    // already holds a store has to delete that file first, together with its -wal and -shm
    // companions: the script says CREATE TABLE without IF NOT EXISTS, so it fails on the first
    // table that is already there.
    auto file = database::Connection::open(folder.files.main, std::chrono::seconds(1)).value();
    // EXPECT is used because the ASSERT macros return without a value and do not compile in a
    // function that returns a connection. A failed script is therefore reported, but the function
    // still goes on to the stamp. One column of tire_pressure_references is named what's "new",
    // with both kinds of quote, so code that builds statements from column names has to double the
    // quotes inside an identifier to get through these tables.
    EXPECT_TRUE(file.run_script(oldest_tables));
    EXPECT_TRUE(file.run_script(Sql::assembled("PRAGMA user_version = " + std::to_string(version))));
    // The connection belongs to the caller, who can fill the tables through it. Used as a
    // temporary, as in old_file(folder, 1).run_script(...), it is gone at the end of that
    // statement, before the program opens the file or a test writes over its pages.
    return file;
}
