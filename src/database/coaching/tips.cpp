#include "database/coaching/tips.h"

namespace database {

constinit const Sql tips_tables = R"sql(
CREATE TABLE IF NOT EXISTS coaching_tips (
    tip_id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id INTEGER NOT NULL,
    lap_number INTEGER,
    category TEXT,  -- "base" or "base:more"
    coaching_level INTEGER NOT NULL,
    priority INTEGER NOT NULL,
    text TEXT NOT NULL,
    reason TEXT,
    corner_label TEXT,  -- a name such as "T7"
    fingerprint INTEGER NOT NULL,
    status TEXT NOT NULL DEFAULT 'queued',  -- then played, skipped or rejected
    skip_reason TEXT,
    enqueue_time REAL NOT NULL,  -- on the queue's clock
    played_time REAL,
    created_at INTEGER NOT NULL,
    FOREIGN KEY (session_id) REFERENCES sessions(session_id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_coaching_tips_session ON coaching_tips(session_id);
CREATE INDEX IF NOT EXISTS idx_coaching_tips_category ON coaching_tips(session_id, category);
)sql";

}
