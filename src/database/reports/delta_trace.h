#pragma once
#include "database/database.h"
#include "database/driving/lap_traces.h"

namespace database {

// A lap and the one that it is measured against. Both traces have samples, by distance, and their timestamps
// count from their first one.
struct DeltaTraces {
    std::int64_t reference_lap_id = 0;
    double reference_time = 0;  // s
    std::vector<DistanceSpeed> lap, reference;
};
// The reference is the personal best of the lap's layout; for that one itself, the next best lap. None: there
// is nothing to compare.
Result<std::optional<DeltaTraces>> get_delta_traces(Database& db, std::int64_t lap_id, const TrackName& track,
                                                    const CarName& car);

}
