#include "database/coaching/brake_attempts.h"

#include "database/driving/car_models.h"

namespace database {

constinit const Sql brake_attempts_tables = R"sql(
CREATE TABLE IF NOT EXISTS brake_attempts (
    attempt_id INTEGER PRIMARY KEY AUTOINCREMENT,
    exercise_type TEXT NOT NULL,
    difficulty TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    duration_ms INTEGER,
    score REAL,  -- 0 to 100
    accuracy REAL,
    smoothness REAL,
    peak_pressure REAL,
    pressure_trace TEXT  -- JSON
);
CREATE INDEX IF NOT EXISTS idx_brake_attempts_date ON brake_attempts(started_at DESC);
)sql";

Result<std::int64_t> save_brake_attempt(Database& db, const BrakeAttempt& attempt) {
    return db.insert(R"sql(
        INSERT INTO brake_attempts (exercise_type, difficulty, started_at, duration_ms, score, accuracy,
            smoothness, peak_pressure, pressure_trace) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9))sql",
                     attempt);
}

Result<std::vector<BrakeBestScore>> get_brake_best_scores(Database& db,
                                                          std::optional<std::int64_t> session_id,
                                                          std::string_view corner) {
    return db.rows<BrakeBestScore>(
        {R"sql(
        SELECT exercise_type, difficulty, IFNULL(MAX(score), 0.0), COUNT(*) FROM brake_attempts
        WHERE ?1 IS NULL OR (json_extract(pressure_trace, '$.corner') = ?2
            AND json_extract(pressure_trace, '$.session_id') IN (
                SELECT s.session_id FROM sessions s JOIN sessions this ON this.session_id = ?1
                WHERE s.track_name = this.track_name AND s.game IS this.game AND)sql",
         model_of_session, "= (SELECT", model_of_session, "FROM sessions s WHERE s.session_id = ?1)))",
         "GROUP BY exercise_type, difficulty"},
        session_id, corner);
}

}
