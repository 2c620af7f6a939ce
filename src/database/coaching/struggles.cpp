#include "database/coaching/struggles.h"

namespace database {

constinit const Sql struggles_tables = R"sql(
-- A NULL game or layout is unknown, from an old file: such a row is listed and never changes again. '' is no
-- layout.
CREATE TABLE IF NOT EXISTS driver_struggle_areas (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,  -- folded
    corner_name TEXT NOT NULL,
    issue_type TEXT NOT NULL,
    session_count INTEGER NOT NULL DEFAULT 1,
    first_detected INTEGER NOT NULL,
    last_detected INTEGER NOT NULL,
    resolved INTEGER NOT NULL DEFAULT 0,
    notes TEXT,
    game TEXT,
    layout TEXT,
    UNIQUE (track_name, layout, game, corner_name, issue_type)
);
CREATE INDEX IF NOT EXISTS idx_driver_struggle_areas_track ON driver_struggle_areas(track_name);
CREATE INDEX IF NOT EXISTS idx_driver_struggle_areas_resolved ON driver_struggle_areas(resolved);
)sql";

}
