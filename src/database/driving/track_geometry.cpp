#include "database/driving/track_geometry.h"

namespace database {

constinit const Sql track_geometry_tables = R"sql(
CREATE TABLE IF NOT EXISTS track_geometry (
    geometry_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track TEXT NOT NULL,
    game TEXT NOT NULL,
    version INTEGER NOT NULL,
    lap_count INTEGER NOT NULL,
    track_length REAL NOT NULL,
    step_m REAL NOT NULL,
    updated_at INTEGER NOT NULL,
    stations_json TEXT NOT NULL,
    UNIQUE (track, game)
);
)sql";

}
