#pragma once
#include "coaching/segments/timer.h"
#include "database/driving/reference_laps.h"

namespace coaching {

struct ReferenceRequest {
    std::int64_t lap_id = 0;
    database::ReferenceSearch similar;  // finds the laps that may stand in for it, and the best segments
    std::vector<TimingCorner> corners;
    double length_m = 0;                 // 0: not known, the lap has to tell
    std::set<std::int64_t> merged_laps;  // see SegmentTimer
};

// Reads up to 26 laps: too slow for the loop's thread.
[[nodiscard]] Result<StoredReference> read_segment_reference(const ReferenceRequest& request,
                                                             database::Database& db);

}
