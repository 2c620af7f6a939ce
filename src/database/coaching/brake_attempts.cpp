#include "database/coaching/brake_attempts.h"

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

}
