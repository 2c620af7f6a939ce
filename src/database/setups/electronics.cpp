#include "database/setups/electronics.h"

#include "database/driving/car_models.h"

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
CREATE TABLE IF NOT EXISTS brake_bias_preferences (
    track_name TEXT NOT NULL,  -- as given, and so the car
    car_name TEXT NOT NULL,
    weather TEXT NOT NULL,
    front_percent REAL NOT NULL,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, car_name, weather)
);
)sql";

Result<std::optional<ElectronicsLevels>> get_electronics_preference(Database& db, const ElectronicsKey& key) {
    return db.first_row<ElectronicsLevels>(
        {"SELECT tc, tc2, abs, ecu_map FROM electronics_preferences WHERE track_name = ?1 AND car_name",
         in_list_2, "AND weather = ?3 ORDER BY session_type = ?4 DESC, updated_at DESC LIMIT 1"},
        key.track, TRY(names_of_car(db, key.car)), key.weather, key.session_type);
}

bool can_be_preferred(const ElectronicsLevels& levels) {
    const auto is_from = [](std::int32_t least, std::int32_t level) { return level >= least && level <= 12; };
    return is_from(1, levels.tc) && is_from(0, levels.tc2) && is_from(1, levels.abs)
           && is_from(0, levels.ecu_map);
}

Result<bool> save_electronics_preference(Database& db, const ElectronicsKey& key,
                                         const ElectronicsLevels& levels) {
    if (!can_be_preferred(levels)) {
        log.info(
            "[SETUP] CVX-4783: Refused electronics preference TC:{} TC2:{} ABS:{} ECU:{} for {}/{} ({}_{}), "
            "outside the storable range",
            levels.tc, levels.tc2, levels.abs, levels.ecu_map, key.car, key.track, key.session_type,
            key.weather);
        return false;
    }
    TRY(db.run(R"sql(
        INSERT INTO electronics_preferences (track_name, car_name, weather, session_type, tc, tc2, abs, ecu_map,
            updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)
        ON CONFLICT(track_name, car_name, weather, session_type)
        DO UPDATE SET (tc, tc2, abs, ecu_map, updated_at) = (?5, ?6, ?7, ?8, ?9))sql",
               key, levels, db.now()));
    return true;
}

Result<std::optional<float>> get_brake_bias_preference(Database& db, const ElectronicsKey& key) {
    return db.first_row<float>(
        {"SELECT front_percent FROM brake_bias_preferences WHERE track_name = ?1 AND car_name", in_list_2,
         "AND weather = ?3 ORDER BY updated_at DESC LIMIT 1"},
        key.track, TRY(names_of_car(db, key.car)), key.weather);
}

Result<> save_brake_bias_preference(Database& db, const ElectronicsKey& key, float front_percent) {
    return db.run(R"sql(
        INSERT INTO brake_bias_preferences (track_name, car_name, weather, front_percent, updated_at)
        VALUES (?1, ?2, ?3, ?4, ?5)
        ON CONFLICT(track_name, car_name, weather) DO UPDATE SET (front_percent, updated_at) = (?4, ?5))sql",
                  key.track, key.car, key.weather, front_percent, db.now());
}

}
