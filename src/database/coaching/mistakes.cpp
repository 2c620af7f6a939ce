#include "database/coaching/mistakes.h"

namespace database {

constinit const Sql mistakes_tables = R"sql(
CREATE TABLE IF NOT EXISTS mistakes (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    lap_id INTEGER,
    lap_number INTEGER,
    corner_number INTEGER,
    mistake_type TEXT NOT NULL,
    severity REAL NOT NULL,
    distance REAL,
    speed REAL,
    timestamp REAL NOT NULL,
    impact_magnitude REAL,
    description TEXT,
    created_at INTEGER NOT NULL,
    corner_removed_at INTEGER,
    FOREIGN KEY (session_id) REFERENCES sessions(session_id),
    FOREIGN KEY (lap_id) REFERENCES laps(lap_id)
);
CREATE INDEX IF NOT EXISTS idx_mistakes_session ON mistakes(session_id);
CREATE INDEX IF NOT EXISTS idx_mistakes_type ON mistakes(mistake_type);
CREATE INDEX IF NOT EXISTS idx_mistakes_track_car ON mistakes(session_id, mistake_type);

-- How often an analysis started afresh with a session, and how often it could not because it was in use.
CREATE TABLE IF NOT EXISTS analyzer_resets (
    analyzer TEXT PRIMARY KEY,
    reset_count INTEGER NOT NULL DEFAULT 0,
    skipped_count INTEGER NOT NULL DEFAULT 0,
    last_reset_at INTEGER,
    last_skipped_at INTEGER
);
)sql";

}
