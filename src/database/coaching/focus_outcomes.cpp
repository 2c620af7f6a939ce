#include "database/coaching/focus_outcomes.h"

namespace database {

constinit const Sql focus_outcomes_tables = R"sql(
CREATE TABLE IF NOT EXISTS coaching_focus_outcomes (
    focus_id INTEGER PRIMARY KEY,
    session_id INTEGER NOT NULL DEFAULT 0,
    car TEXT NOT NULL DEFAULT '',    -- display name, as in the next two
    track TEXT NOT NULL DEFAULT '',  -- folded
    layout TEXT,
    segment INTEGER NOT NULL DEFAULT 0,
    corner_name TEXT NOT NULL DEFAULT '',
    cause_kind TEXT NOT NULL DEFAULT '',
    source TEXT NOT NULL DEFAULT '',
    action_key TEXT NOT NULL DEFAULT '',
    action_args_json TEXT,
    heard_tries INTEGER NOT NULL DEFAULT 0,
    no_gain_tries INTEGER NOT NULL DEFAULT 0,
    before_mean_s REAL,
    before_count INTEGER NOT NULL DEFAULT 0,
    after_mean_s REAL,
    after_count INTEGER NOT NULL DEFAULT 0,
    noise_s REAL NOT NULL DEFAULT 0.05,
    reference_delta_before_s REAL,
    reference_delta_after_s REAL,
    measured_loss_s REAL,
    fault_before_count INTEGER NOT NULL DEFAULT 0,
    fault_after_count INTEGER NOT NULL DEFAULT 0,
    reference_lap_id INTEGER,
    outcome TEXT NOT NULL DEFAULT 'dropped'
        CHECK(outcome IN ('worked','no_gain','fixed','dropped','yielded','open_at_session_end')),
    opened_lap INTEGER NOT NULL DEFAULT 0,
    closed_lap INTEGER NOT NULL DEFAULT 0,
    opened_at REAL NOT NULL DEFAULT 0,
    first_heard_at REAL,
    closed_at REAL NOT NULL DEFAULT 0,
    reference_revision INTEGER NOT NULL DEFAULT 0,
    reference_censored INTEGER NOT NULL DEFAULT 0,
    corner_removed_at INTEGER,
    geometry_ambiguous INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_focus_context ON coaching_focus_outcomes(car, track, layout, session_id);
CREATE INDEX IF NOT EXISTS idx_focus_kind ON coaching_focus_outcomes(cause_kind, focus_id);

CREATE TABLE IF NOT EXISTS coaching_session_cause_losses (
    loss_id INTEGER PRIMARY KEY,
    session_id INTEGER NOT NULL DEFAULT 0,
    car TEXT NOT NULL DEFAULT '',
    track TEXT NOT NULL DEFAULT '',
    layout TEXT,
    segment INTEGER NOT NULL DEFAULT 0,
    corner_name TEXT NOT NULL DEFAULT '',
    cause_kind TEXT NOT NULL DEFAULT '',
    measured_loss_s REAL NOT NULL DEFAULT 0,
    pass_count INTEGER NOT NULL DEFAULT 0,
    ranked_first_count INTEGER NOT NULL DEFAULT 0,
    heard_tries INTEGER NOT NULL DEFAULT 0,
    cause_order INTEGER NOT NULL DEFAULT 2147483647,
    source TEXT NOT NULL DEFAULT '',
    action_args_json TEXT,
    geometry_epoch INTEGER,  -- when the corner list was learned that the row was measured on
    geometry_ambiguous INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_session_cause_context
    ON coaching_session_cause_losses(car, track, layout, session_id);

CREATE TABLE IF NOT EXISTS coaching_session_loss_contexts (
    context_id INTEGER PRIMARY KEY,
    session_id INTEGER NOT NULL DEFAULT 0,
    car TEXT NOT NULL DEFAULT '',
    track TEXT NOT NULL DEFAULT '',
    layout TEXT
);
)sql";

}
