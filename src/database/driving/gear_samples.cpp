/*
 * Picks the newest dry laps of a car, under all its names, and reads their samples for learning
 * its gears.
 */
#include "database/driving/gear_samples.h"

#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"

namespace database {

Result<std::vector<GearSampleRow>> get_gear_learning_samples(Database& db, const CarName& car,
                                                             std::int64_t laps) {
    // The limit stands in the inner query, so it counts laps and not samples; a chosen lap whose
    // samples all lack gear or rpm still uses up a place. CROSS JOIN makes SQLite go through the
    // laps first and find the samples by lap.
    return db.rows<GearSampleRow>({R"sql(
        SELECT t.lap_id, t.timestamp, t.speed, t.rpms, t.gear, t.throttle, t.brake, t.g_lon, t.g_lat,
            newest.track_name, newest.track_layout
        FROM (SELECT l.lap_id, s.track_name, l.track_layout FROM laps l JOIN sessions s USING (session_id)
              WHERE IFNULL(l.car_name, s.car_name))sql",
                                   in_list_1, R"sql(
                  AND (s.game IS NULL OR s.game = ?2) AND NOT)sql",
                                   is_wet_lap, R"sql(
              ORDER BY l.lap_id DESC LIMIT ?3) newest
        CROSS JOIN samples.telemetry_samples t ON t.lap_id = newest.lap_id
        WHERE t.gear IS NOT NULL AND t.rpms IS NOT NULL ORDER BY t.lap_id, t.timestamp)sql"},
                                  TRY(names_of_car(db, car.display_name())), db.last_game(), at_most(laps));
}

}
