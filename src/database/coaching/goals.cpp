#include "database/coaching/goals.h"

namespace database {

constinit const Sql goals_tables = R"sql(
CREATE TABLE IF NOT EXISTS user_goals (
    track_name TEXT NOT NULL,  -- folded
    car_name TEXT NOT NULL,    -- canonical key of the display name
    target_lap_time REAL NOT NULL,
    set_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, car_name)
);
)sql";

}
