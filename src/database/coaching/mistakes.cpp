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
)sql";

}
