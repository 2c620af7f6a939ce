#include "database/coaching/consistency.h"

#include "database/driving/sessions_and_laps.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace database {
namespace {

constexpr std::size_t fewest = 3;  // laps, or times of one sector, that say something

// The standard deviation in percent of the mean
double spread(const std::vector<double>& times) {
    if (times.size() < fewest) return 0;
    const auto count = static_cast<double>(times.size());
    const double mean = std::accumulate(times.begin(), times.end(), 0.0) / count;
    double squares = 0;
    for (const double time : times) squares += (time - mean) * (time - mean);
    return mean > 0 ? std::sqrt(squares / count) / mean * 100 : 0;
}

// A lap that was excluded for its way out of the pits, or for the start, still has sectors to go by.
bool has_sector(const LapData& lap, unsigned sector) {
    if (!lap.is_valid || lap.lap_time <= 0) return false;
    if (!lap.excluded_from_coaching) return true;
    const bool is_spoilt_in_part = lap.exclusion_reason == "pit_lap" || lap.exclusion_reason == "first_lap";
    return is_spoilt_in_part && lap.excluded_sector_mask != 0
           && (lap.excluded_sector_mask >> sector & 1) == 0;
}

bool is_whole(const LapData& lap) {
    return lap.is_valid && !lap.excluded_from_coaching && lap.lap_time > 0 && lap.sector_1 > 0
           && lap.sector_2 > 0 && lap.sector_3 > 0;
}

std::optional<ConsistencyTrendPoint> consistency_of(const std::vector<LapData>& laps) {
    std::vector<double> lap_times;
    for (const LapData& lap : laps)
        if (is_whole(lap)) lap_times.push_back(lap.lap_time);
    if (lap_times.size() < fewest) return std::nullopt;

    const double lap_spread = spread(lap_times);
    double sum = lap_spread, measures = 1;
    for (unsigned sector = 0; sector < 3; ++sector) {
        std::vector<double> times;
        for (const LapData& lap : laps)
            if (const double time = std::array{lap.sector_1, lap.sector_2, lap.sector_3}[sector];
                time > 0 && has_sector(lap, sector))
                times.push_back(time);
        const double sector_spread = spread(times);
        sum += sector_spread;
        measures += sector_spread > 0;
    }
    return ConsistencyTrendPoint{.overall_score = std::clamp(100 - 20 * sum / measures, 0.0, 100.0),
                                 .lap_time_cv = lap_spread,
                                 .valid_lap_count = static_cast<std::int32_t>(lap_times.size())};
}

}

Result<std::vector<ConsistencyTrendPoint>> get_consistency_trend(Database& db, const TrackName& track,
                                                                 const CarName& car, std::int64_t limit,
                                                                 std::optional<std::string_view> game) {
    std::vector<ConsistencyTrendPoint> trend;
    for (const auto& [session, started_at] : TRY(db.rows<std::int64_t, std::int64_t>(
             "SELECT session_id, started_at FROM sessions WHERE track_name = ?1 AND car_name = ?2 "
             "AND imported_reference = 0 AND (?4 IS NULL OR game IS NULL OR game = ?4) "
             "ORDER BY started_at DESC LIMIT ?3",
             track.text, car.text, limit, game))) {
        auto point = consistency_of(TRY(get_session_laps(db, session)));
        if (!point) continue;
        point->session_id = session;
        point->started_at = started_at;
        trend.push_back(*point);
    }
    return trend;
}

}
