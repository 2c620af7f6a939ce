#pragma once
#include "database/database.h"

namespace database {

extern const Sql steering_baselines_tables;

// How often this driver usually corrects the steering in a corner. Track and car exactly as the frames have
// them.
struct SteeringBaseline {
    float median_correction_rate = 0;
    std::int64_t sample_count = 0;  // corners
};
constexpr auto description(Of<SteeringBaseline>) {
    using R = SteeringBaseline;
    return record("SteeringBaseline", field<&R::median_correction_rate>(), field<&R::sample_count>());
}
Result<> save_steering_baseline(Database& db, const TrackName& track, const CarName& car,
                                const SteeringBaseline& baseline);
// 0 days: of any age.
Result<std::optional<SteeringBaseline>> load_steering_baseline(Database& db, const TrackName& track,
                                                               const CarName& car,
                                                               std::uint32_t max_age_days);

}
