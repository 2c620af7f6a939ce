#pragma once
#include "database/database.h"

namespace database {

// What earlier races tell about a stop. Track and car by the names as they are stored. All layouts of a
// circuit share one figure.

// Seconds that a stop costs against two laps on track. None: no stop was recorded.
Result<std::optional<float>> estimate_pit_lane_loss(Database& db, const TrackName& track, const CarName& car,
                                                    std::optional<std::string_view> game);

// The session of a race that goes on in this one, opened on that lap: the program was closed for a while.
Result<std::optional<std::int64_t>> get_race_before_restart(Database& db, std::int64_t session,
                                                            std::int32_t lap);
struct StopsSoFar {
    std::int32_t stops = 0;
    std::int32_t stint_began_on = 0;  // lap
};
// None: the program has not seen how this race began.
Result<std::optional<StopsSoFar>> get_stops_before_restart(Database& db, std::int64_t session,
                                                           std::int32_t lap);

// What fresh tyres are worth, once three stops have shown it.
struct FreshTyreGain {
    float seconds_per_lap = 0;
    std::uint32_t laps = 0;  // for how long
};
Result<std::optional<FreshTyreGain>> estimate_fresh_tyre_gain(Database& db, const TrackName& track,
                                                              const CarName& car);

}
