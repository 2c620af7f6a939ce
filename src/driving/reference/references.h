#pragma once
#include "coaching/segments/reference_trace.h"
#include "database/driving/brake_points.h"
#include "database/driving/personal_bests.h"
#include "database/driving/pit_stops.h"
#include "driving/reference/lap_gears.h"
#include "names/corner.h"

#include <memory>
#include <optional>
#include <vector>

namespace driving {

// What the car has used in earlier sessions.
struct StoredConsumption {
    float litres_per_lap = 0;
    bool is_of_this_track = false;
};

// In whatever car, in the dry
struct FastestLap {
    std::int64_t lap_id = 0;
    std::vector<names::CornerDefinition> corners;  // that it shows; empty: it was not recorded
};

// What the driver is compared with: the best laps on this track in this car, in weather like this.
struct References {
    std::optional<database::PersonalBest> best;
    std::optional<database::PersonalBest> best_of_type;  // in practice, qualifying or races, as now

    // The line of the best lap, or of the next best that was recorded. Null: there is none.
    std::shared_ptr<const coaching::ReferenceTrace> trace;
    std::shared_ptr<const LapGears> gears;  // of that lap

    std::optional<FastestLap> fastest_here;
    bool was_always_wet = false;  // on all laps here so far

    // Where the driver braked on the best lap
    database::LapBrakePoints brake_points;

    // By the stops of earlier sessions here
    bool stops_are_read = false;
    std::optional<float> pit_loss;  // s
    std::optional<database::FreshTyreGain> fresh_tyres;
    std::optional<database::StopsSoFar> stops_before_restart;  // until they are taken over

    std::optional<StoredConsumption> consumption;
};

}
