/*
 * Stores where the brake went on and where it came off in a lap, and reads the brake points back
 * together with the rate at which their session was polled. Both inserts bind the lap's id first
 * and then the fields of the record in the order of its description, so the column list in the SQL
 * has to keep that order. Release points are only written here, not read.
 */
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

Result<> insert_brake_point(Database& db, std::int64_t lap_id, const BrakePointRow& point) {
    return db.run("INSERT INTO brake_points (lap_id, distance, speed, brake_pressure) VALUES (?, ?, ?, ?)",
                  lap_id, point);
}

Result<LapBrakePoints> get_brake_points(Database& db, std::int64_t lap_id) {
    // There are two kinds of none here: no such lap, and a session whose rate is NULL. The
    // `value_or` below folds both into one, so an unknown lap gives an empty list without a rate
    // instead of an error.
    const auto rate = TRY(db.first_row<std::optional<float>>(
        "SELECT s.polling_rate_hz FROM laps l JOIN sessions s USING (session_id) WHERE l.lap_id = ?1",
        lap_id));
    return LapBrakePoints{
        .points = TRY(db.rows<BrakePointRow>("SELECT distance, speed, brake_pressure FROM brake_points "
                                             "WHERE lap_id = ?1 ORDER BY distance",
                                             lap_id)),
        .polling_rate_hz = rate.value_or(std::nullopt)};
}

Result<> insert_brake_release_point(Database& db, std::int64_t lap_id, const BrakeReleaseRow& point) {
    return db.run(
        "INSERT INTO brake_release_points (lap_id, distance, speed, peak_pressure, brake_duration) "
        "VALUES (?, ?, ?, ?, ?)",
        lap_id, point);
}

}
