#pragma once
#include "database/database.h"

namespace database {

// What earlier races tell about a stop. Track and car by the names as they are stored. All layouts of a
// circuit share one figure.

// Seconds that a stop costs against two laps on track. None: no stop was recorded.
Result<std::optional<float>> estimate_pit_lane_loss(Database& db, const TrackName& track, const CarName& car,
                                                    std::optional<std::string_view> game);

// What fresh tyres are worth, once three stops have shown it.
struct FreshTyreGain {
    float seconds_per_lap = 0;
    std::uint32_t laps = 0;  // for how long
};
Result<std::optional<FreshTyreGain>> estimate_fresh_tyre_gain(Database& db, const TrackName& track,
                                                              const CarName& car);

}
