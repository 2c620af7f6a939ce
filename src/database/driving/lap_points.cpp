/*
 * Reads the points of a lap from the attached samples, and its time and wetness from the main
 * file. Both point queries share one column list, which has to follow the fields of LapPoint.
 */
#include "database/driving/lap_points.h"

#include "database/driving/lap_rules.h"

namespace database {

// Distance is stored as an integer; adding 0.0 makes it the REAL that a double field wants. The
// three world columns fill one array.
constexpr std::string_view points_of_lap = R"sql(
    SELECT timestamp, distance + 0.0, speed, IFNULL(brake, 0.0), IFNULL(throttle, 0.0), IFNULL(rpms, 0.0),
        IFNULL(g_lat, 0.0), IFNULL(gear, 0), world_x, world_y, world_z
    FROM samples.telemetry_samples WHERE lap_id = ?1)sql";

Result<std::vector<LapPoint>> get_lap_points(Database& db, std::int64_t lap_id, std::int64_t most) {
    return db.readable_rows<LapPoint>({points_of_lap, "ORDER BY timestamp LIMIT ?2"}, lap_id, most);
}

Result<std::optional<LapPoint>> get_last_lap_point(Database& db, std::int64_t lap_id) {
    return db.first_row<LapPoint>({points_of_lap, "ORDER BY timestamp DESC LIMIT 1"}, lap_id);
}

Result<std::tuple<double, bool>> get_lap_time_and_wetness(Database& db, std::int64_t lap_id) {
    return db.row<double, bool>(
        {"SELECT IFNULL(l.lap_time, 0.0),", is_wet_lap, "FROM laps l WHERE l.lap_id = ?1"}, lap_id);
}

}
