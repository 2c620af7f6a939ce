#pragma once
#include "database/database.h"

namespace database {

// How evenly the driver drove in one session.
struct ConsistencyTrendPoint {
    std::int64_t session_id = 0;
    std::int64_t started_at = 0;
    double overall_score = 0;  // 0 to 100
    double lap_time_cv = 0;    // how far the lap times spread, in percent of their mean
    std::int32_t valid_lap_count = 0;
};
constexpr auto description(Of<ConsistencyTrendPoint>) {
    using C = ConsistencyTrendPoint;
    return record("ConsistencyTrendPoint", field<&C::session_id>(), field<&C::started_at>(),
                  field<&C::overall_score>(), field<&C::lap_time_cv>(), field<&C::valid_lap_count>());
}

// Of the last `limit` sessions of a car on a track, newest first. One with fewer than three whole laps says
// nothing and is left out. Sessions without a game count for every game.
Result<std::vector<ConsistencyTrendPoint>> get_consistency_trend(Database& db, const TrackName& track,
                                                                 const CarName& car, std::int64_t limit,
                                                                 std::optional<std::string_view> game);

}
