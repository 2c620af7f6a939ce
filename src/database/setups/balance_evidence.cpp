#include "database/setups/balance_evidence.h"

namespace database {

constinit const Sql balance_evidence_tables = R"sql(
-- What the balance rules counted. For reading by people: nothing in the program may rely on it.
CREATE TABLE IF NOT EXISTS balance_evidence (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    recorded_at INTEGER NOT NULL,
    game TEXT NOT NULL,
    car TEXT NOT NULL,
    track TEXT NOT NULL,
    session_id INTEGER,
    app_version TEXT,
    source TEXT NOT NULL,  -- live or seed
    understeer_events INTEGER NOT NULL,
    oversteer_events INTEGER NOT NULL,
    low_speed_understeer INTEGER NOT NULL,
    mid_speed_understeer INTEGER NOT NULL,
    high_speed_understeer INTEGER NOT NULL,
    low_speed_oversteer INTEGER NOT NULL,
    mid_speed_oversteer INTEGER NOT NULL,
    high_speed_oversteer INTEGER NOT NULL,
    sample_count INTEGER NOT NULL,
    snapshots_per_lap REAL,
    slip_threshold REAL
);
)sql";

Result<> insert_balance_evidence(Database& db, const BalanceEvidence& evidence) {
    return db.run(R"sql(
        INSERT INTO balance_evidence (game, car, track, session_id, source, understeer_events, oversteer_events,
            low_speed_understeer, mid_speed_understeer, high_speed_understeer, low_speed_oversteer,
            mid_speed_oversteer, high_speed_oversteer, sample_count, snapshots_per_lap, slip_threshold,
            recorded_at, app_version)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17, ?18))sql",
                  evidence, db.now(), db.program().version);
}

}
