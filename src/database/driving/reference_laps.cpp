#include "database/driving/reference_laps.h"

#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"

#include <algorithm>

namespace database {
namespace {

using Names = std::pair<std::string, std::string>;  // track, car

// The names under which laps of this track and car are stored: simulators spell them in many ways.
Result<std::vector<Names>> stored_names(Database& db, const TrackName& track, const CarName& car,
                                        const std::optional<std::string>& game) {
    std::vector<Names> names;
    for (auto& [stored_track, stored_car, is_same_model] : TRY(db.rows<std::string, std::string, bool>(
             {"SELECT track_name, car, car", in_list_2,
              "FROM (SELECT DISTINCT s.track_name, IFNULL(l.car_name, s.car_name) AS car "
              "FROM sessions s JOIN laps l USING (session_id) WHERE s.game IS NULL OR s.game = ?1)"},
             game, TRY(names_of_car(db, car.display_name())))))
        if (TrackName{stored_track}.folded() == track.folded()
            && (is_same_model || CarName{stored_car}.key() == car.key()))
            names.emplace_back(std::move(stored_track), std::move(stored_car));
    return names;
}

}

Result<std::vector<ReferenceLap>> find_reference_laps(Database& db, const ReferenceSearch& search) {
    const auto game = search.game ? search.game : db.last_game();
    std::vector<ReferenceLap> laps;
    for (const auto& [track, car] : TRY(stored_names(db, search.track, search.car, game))) {
        const auto found = TRY(db.rows<ReferenceLap>(
            {"SELECT l.lap_id, l.lap_time FROM sessions s JOIN laps l USING (session_id)",
             "WHERE s.track_name = ?1 AND IFNULL(l.car_name, s.car_name) = ?2",
             "AND (s.game IS NULL OR s.game = ?3) AND l.track_layout IS NULLIF(?4, '') AND", is_wet_lap,
             "= ?5 AND", had_one_weather,
             "AND l.lap_id IS NOT ?6 AND l.completed_at IS NOT NULL AND l.visited_pit_lane = 0 AND",
             is_good_lap, "AND NOT", began_slowly,
             "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id",
             "LIMIT 1 OFFSET MAX(?7, 1) - 1)",
             "AND (?8 OR l.lap_id > (SELECT MIN(e.lap_id) FROM laps e WHERE e.session_id = l.session_id)",
             "AND l.lap_id < (SELECT MAX(e.lap_id) FROM laps e WHERE e.session_id = l.session_id))",
             "ORDER BY l.lap_time, l.lap_id LIMIT ?9"},
            track, car, game, search.layout, search.wet, search.except_lap, search.least_samples,
            search.session_edges, search.most_laps));
        laps.insert(laps.end(), found.begin(), found.end());
    }
    std::ranges::stable_sort(laps, {}, &ReferenceLap::lap_time);
    if (laps.size() > search.most_laps) laps.resize(search.most_laps);
    return laps;
}

Result<std::optional<TracedLap>> latest_traced_lap(Database& db) {
    return db.first_row<TracedLap>(
        "SELECT l.lap_id, s.track_name, IFNULL(l.car_name, s.car_name) "
        "FROM laps l JOIN sessions s USING (session_id) "
        "WHERE l.excluded_from_coaching = 0 AND l.lap_time IS NOT NULL "
        "AND EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id) "
        "ORDER BY l.lap_id DESC LIMIT 1");
}

}
