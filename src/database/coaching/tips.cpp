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

Result<CoachingTipRow> insert_coaching_tip(Database& db, CoachingTipRow tip) {
    tip.created_at = db.now();
    tip.tip_id = TRY(db.insert(
        "INSERT INTO coaching_tips (session_id, lap_number, category, coaching_level, priority, text, "
        "reason, "
        "corner_label, fingerprint, status, skip_reason, enqueue_time, created_at) "
        "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)",
        tip.session_id, tip.lap_number, tip.category, tip.coaching_level, tip.priority, tip.text, tip.reason,
        tip.corner_label, tip.fingerprint, tip.status, tip.skip_reason, tip.enqueue_time, tip.created_at));
    return tip;
}

Result<> mark_tip_played(Database& db, std::int64_t tip_id, double played_time, std::string_view text) {
    return db.run("UPDATE coaching_tips SET status = 'played', played_time = ?1, text = ?2 WHERE tip_id = ?3",
                  played_time, text, tip_id);
}

Result<> mark_tip_skipped(Database& db, std::int64_t tip_id, std::string_view reason) {
    return db.run("UPDATE coaching_tips SET status = 'skipped', skip_reason = ?1 WHERE tip_id = ?2", reason,
                  tip_id);
}

}
