#include "database/setups/electronics.h"

namespace database {

constinit const Sql electronics_tables = R"sql(
CREATE TABLE IF NOT EXISTS electronics_preferences (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,  -- as given, and so the car
    car_name TEXT NOT NULL,
    weather TEXT NOT NULL,
    session_type TEXT NOT NULL,
    tc INTEGER NOT NULL,
    tc2 INTEGER NOT NULL DEFAULT 0,
    abs INTEGER NOT NULL,
    ecu_map INTEGER NOT NULL DEFAULT 0,
    updated_at INTEGER NOT NULL,
    UNIQUE (track_name, car_name, weather, session_type)
);
)sql";

}
