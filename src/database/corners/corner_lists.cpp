#include "database/corners/corner_lists.h"

namespace database {

constinit const Sql corner_lists_tables = R"sql(
CREATE TABLE IF NOT EXISTS corners (
    corner_id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_id INTEGER NOT NULL,
    corner_number INTEGER NOT NULL,
    corner_name TEXT NOT NULL,
    distance_entry INTEGER NOT NULL,
    distance_apex INTEGER NOT NULL,
    distance_exit INTEGER NOT NULL,
    typical_entry_speed REAL NOT NULL,
    typical_apex_speed REAL NOT NULL,
    typical_brake_point INTEGER NOT NULL,
    corner_type TEXT NOT NULL,
    direction TEXT NOT NULL,
    gear_at_apex INTEGER NOT NULL,
    entry_tolerance INTEGER NOT NULL,
    FOREIGN KEY (track_id) REFERENCES tracks(track_id),
    UNIQUE (track_id, corner_number)
);
CREATE INDEX IF NOT EXISTS idx_corners_track ON corners(track_id);

-- What the driver's own laps taught. A list of game '' is of an unknown simulator and loaded for none.
CREATE TABLE IF NOT EXISTS learned_corners (
    track_name TEXT NOT NULL,  -- folded, as in the next two
    layout TEXT NOT NULL DEFAULT '',
    game TEXT NOT NULL DEFAULT '',
    corner_number INTEGER NOT NULL,
    distance_entry INTEGER NOT NULL,
    distance_apex INTEGER NOT NULL,
    distance_exit INTEGER NOT NULL,
    entry_speed REAL NOT NULL,
    apex_speed REAL NOT NULL,
    peak_speed REAL,
    corner_type TEXT NOT NULL,
    direction TEXT NOT NULL,
    gear_at_apex INTEGER NOT NULL,
    learned_at INTEGER NOT NULL,
    lap_length REAL,
    PRIMARY KEY (track_name, layout, game, corner_number)
);

-- When a track's corners were first learned. A row of game '' stands for every simulator.
CREATE TABLE IF NOT EXISTS learned_corner_epochs (
    track_name TEXT NOT NULL,
    game TEXT NOT NULL DEFAULT '',
    layout TEXT NOT NULL DEFAULT '',
    first_learned_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, game, layout)
);

-- The last laps on a learned track, by which its list corrects itself.
CREATE TABLE IF NOT EXISTS learned_corner_laps (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,
    layout TEXT NOT NULL DEFAULT '',
    game TEXT NOT NULL DEFAULT '',
    lap_id INTEGER NOT NULL,
    apexes TEXT NOT NULL,  -- metres, joined by ","
    recorded_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_learned_corner_laps_track ON learned_corner_laps(track_name, layout, id);

CREATE TABLE IF NOT EXISTS corner_direction_overrides (
    track_name TEXT NOT NULL,  -- as given
    corner_number INTEGER NOT NULL,
    direction TEXT NOT NULL,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, corner_number)
);
)sql";

}
