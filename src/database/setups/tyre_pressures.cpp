/*
 * Keeps the tyre pressures that worked for a car, track and condition, and a readable account of
 * pressure decisions. Reading and adjusting share one piece of SQL that goes by the car's model
 * and the last game, so both hit the same row. Saving and the fuel load go by the exact names and
 * the session's game. Values are bound by position, so the order of fields in each record's
 * description must agree with the SQL here.
 */
#include "database/setups/tyre_pressures.h"

#include "database/driving/car_models.h"

namespace database {

// Several statements, so it has to go through run_script: prepare refuses more than one. SQLite
// treats NULLs in a unique index as different from one another; IFNULL(game, '') is what limits a
// car, track and condition to one row without a game.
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

namespace {

// Of the cars in list ?1, track ?2, condition ?3 and game ?4
constexpr std::string_view best_reference = R"sql(
    FROM tire_pressure_references WHERE car IN (SELECT value FROM json_each(?1)) AND track = ?2 AND condition = ?3
    AND (game IS NULL OR game = ?4) ORDER BY game IS NULL, calibrated_at DESC LIMIT 1)sql";

// In whatever livery
Result<PressureKey> key_of_model(Database& db, PressureKey key) {
    // From here on car holds the JSON list that best_reference expects as ?1, so the returned key
    // is for lookups and not for storing.
    key.car = TRY(names_of_car(db, key.car));
    return key;
}

// TirePressureReference, behind its key
constexpr std::string_view learned_columns = R"sql(
    reference_temp, cold_pressure_fl, cold_pressure_fr, cold_pressure_rl, cold_pressure_rr, hot_pressure_fl,
    hot_pressure_fr, hot_pressure_rl, hot_pressure_rr, target_hot_psi, confidence, calibrated_at)sql";

}

Result<std::optional<TirePressureReference>> get_tire_pressure_reference(Database& db,
                                                                         const PressureKey& key) {
    return db.first_row<TirePressureReference>(
        {"SELECT car, track, condition,", learned_columns, best_reference}, TRY(key_of_model(db, key)),
        db.last_game());
}

Result<> save_tire_pressure_reference(Database& db, TirePressureReference reference,
                                      std::int32_t rain_intensity) {
    reference.calibrated_at = db.now();
    // The record fills ?1 to ?15, the rain ?16 and the game ?17. On a conflict ?4 to ?16 overwrite
    // the twelve learned columns and the rain; fuel_load_l is not listed and keeps its value. The
    // conflict target has to repeat the expression of the unique index, or SQLite rejects the
    // statement.
    return db.run({"INSERT INTO tire_pressure_references (car, track, condition,", learned_columns,
                   ", rain_intensity, game)",
                   "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17)",
                   "ON CONFLICT(car, track, condition, IFNULL(game, '')) DO UPDATE SET (", learned_columns,
                   ", rain_intensity) = (?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16)"},
                  reference, rain_intensity, db.session_game);
}

Result<bool> adjust_reference_cold_pressure(Database& db, const PressureKey& key, std::size_t wheel,
                                            float change_psi) {
    std::array<float, 4> changes{};
    if (wheel >= changes.size()) return false;
    // The other three stay 0, so one statement serves every wheel: wheel 2 with 0.5 binds ?5 to ?8
    // as 0, 0, 0.5, 0.
    changes[wheel] = change_psi;
    const auto changed = TRY(db.change({R"sql(
        UPDATE tire_pressure_references SET
            cold_pressure_fl = cold_pressure_fl + ?5, cold_pressure_fr = cold_pressure_fr + ?6,
            cold_pressure_rl = cold_pressure_rl + ?7, cold_pressure_rr = cold_pressure_rr + ?8
        WHERE id = (SELECT id)sql",
                                        best_reference, ")"},
                                       TRY(key_of_model(db, key)), db.last_game(), changes));
    // Without a reference the inner SELECT gives NULL, no id equals that, and the count is 0.
    return changed > 0;
}

Result<> set_reference_fuel_load(Database& db, const PressureKey& key, std::optional<float> litres) {
    // Takes the car by its exact name, not by its model. IFNULL on both sides lets a handle
    // without a game find the row without one, since NULL = NULL is not true in SQL. No litres
    // stores NULL, and a missing row is no error.
    return db.run(R"sql(
        UPDATE tire_pressure_references SET fuel_load_l = ?4
        WHERE car = ?1 AND track = ?2 AND condition = ?3 AND IFNULL(game, '') = IFNULL(?5, ''))sql",
                  key, litres, db.session_game);
}

Result<> insert_pressure_decision(Database& db, const PressureDecision& decision) {
    // The record gives ?1 to ?14, of which its key takes ?2 to ?4; the time comes last, as ?15.
    return db.run(R"sql(
        INSERT INTO pressure_decisions (game, car, track, condition, wheel, outcome, observed_hot_mean, target,
            deviation, band, cold_pressure, ambient_temp, track_temp, session_id, recorded_at)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15))sql",
                  decision, db.now());
}

}
