/*
 * Finds the laps of one session that can be compared for pace, then asks the telemetry samples for
 * the fuel of each. A failed query for the laps goes to the caller, while a failed fuel read costs
 * only the fuel.
 */
#include "database/setups/lap_fuel.h"

#include "database/driving/lap_rules.h"

namespace database {

namespace {

// A mistake without a lap_id makes the first comparison NULL, and IFNULL then compares the lap
// numbers.
constexpr std::string_view without_an_incident = R"sql(NOT EXISTS (
    SELECT 1 FROM mistakes m WHERE m.mistake_type IN ('Spin', 'OffTrack', 'MajorIncident', 'Impact')
    AND m.session_id = l.session_id AND IFNULL(m.lap_id = l.lap_id, m.lap_number = l.lap_number)))sql";

Result<> add_fuel(Database& db, std::int64_t lap_id, LapFuelRow& lap) {
    // Without a matching sample MAX yields NULL, which is an empty fuel and no error.
    lap.fuel = TRY(db.row<std::optional<double>>(
        "SELECT MAX(fuel) FROM samples.telemetry_samples WHERE lap_id = ?1 AND fuel > 0", lap_id));
    return {};
}

}

Result<std::vector<LapFuelRow>> get_session_lap_fuel(Database& db, std::int64_t session_id,
                                                     const LapRange& range) {
    // The window runs before the laps in the pit lane are dropped: after a stop on lap 6, lap 9
    // gets 3, and without any stop 9.
    const auto found = TRY((db.rows<std::int64_t, LapFuelRow>(
        {"SELECT l.lap_id, l.lap_number, l.lap_time, NULL, l.lap_number - IFNULL(l.last_in_pits, 0), "
         "l.track_temp FROM",
         "(SELECT *, MAX(lap_number) FILTER (WHERE visited_pit_lane = 1) OVER (ORDER BY lap_number)",
         "AS last_in_pits FROM laps WHERE session_id = ?1) l", "WHERE l.visited_pit_lane = 0 AND",
         is_good_lap, "AND", without_an_incident,
         "AND (?2 IS NULL OR l.lap_number > ?2) AND (?3 IS NULL OR l.lap_number <= ?3)", "AND (?4 IS NULL OR",
         had_one_weather, "AND (", has_unknown_weather, "OR", is_wet_lap, "= ?4))",
         "AND (?5 IS NULL OR l.completed_at <= ?5) ORDER BY l.lap_number"},
        session_id, range.after, range.up_to, range.wet, range.completed_by)));
    std::vector<LapFuelRow> laps;
    Result<> fuel_read;
    for (const auto& [lap_id, lap] : found) {
        laps.push_back(lap);
        if (fuel_read) fuel_read = add_fuel(db, lap_id, laps.back());
    }
    if (fuel_read) return laps;
    log.info("[SETUP] CVX-5985: no fuel for session {}'s laps ({}), reading them without it", session_id,
             fuel_read.error().text);
    // Laps read before the failure lose their fuel as well, so no partly filled list is returned.
    for (LapFuelRow& lap : laps) lap.fuel.reset();
    return laps;
}

}
