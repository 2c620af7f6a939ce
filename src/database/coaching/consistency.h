#pragma once
#include "database/database.h"

namespace database {

struct HistogramBin {
    double bin_start = 0;  // seconds
    double bin_end = 0;
    std::int32_t count = 0;
};
constexpr auto description(Of<HistogramBin>) {
    using R = HistogramBin;
    return record("HistogramBin", field<&R::bin_start>(), field<&R::bin_end>(), field<&R::count>());
}

// How evenly the driver drove in one session. A "cv" is a standard deviation in percent of the mean.
struct ConsistencyMetrics {
    std::int64_t session_id = 0;
    double overall_score = 0;  // 0 to 100
    double lap_time_cv = 0;
    double sector_1_cv = 0, sector_2_cv = 0, sector_3_cv = 0;  // 0: too few times
    double mean_lap_time = 0;                                  // seconds
    double std_dev_lap_time = 0;
    std::vector<HistogramBin> histogram_bins;  // ten
    std::vector<double> lap_times;
};
constexpr auto description(Of<ConsistencyMetrics>) {
    using R = ConsistencyMetrics;
    return record("ConsistencyMetrics", field<&R::session_id>(), field<&R::overall_score>(),
                  field<&R::lap_time_cv>(), field<&R::sector_1_cv>(), field<&R::sector_2_cv>(),
                  field<&R::sector_3_cv>(), field<&R::mean_lap_time>(), field<&R::std_dev_lap_time>(),
                  field<&R::histogram_bins>(), field<&R::lap_times>());
}
// None with fewer than three whole laps.
Result<std::optional<ConsistencyMetrics>> get_consistency_metrics(Database& db, std::int64_t session_id);

// The same in short.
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
                                                                 std::optional<std::string_view> game,
                                                                 std::optional<std::string_view> layout = {});

}
