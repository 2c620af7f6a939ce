#pragma once
#include "database/database.h"

namespace database {

// Laps to compare another one with.

struct ReferenceLap {
    std::int64_t lap_id = 0;
    double lap_time = 0;  // seconds
};
constexpr auto description(Of<ReferenceLap>) {
    return record("ReferenceLap", field<&ReferenceLap::lap_id>(), field<&ReferenceLap::lap_time>());
}

struct ReferenceSearch {
    TrackName track;  // in whatever form, as the car
    CarName car;
    std::optional<std::string> layout;
    bool wet = false;
    std::optional<std::int64_t> except_lap;
    std::uint32_t least_samples = 1;
    // Also the first and last laps of a session, before or after which no samples show how the line was
    // crossed
    bool session_edges = false;
    std::uint32_t most_laps = 5;
    std::optional<std::string> game = {};  // none: the current one
};
// Clean laps with recorded samples, the fastest first.
Result<std::vector<ReferenceLap>> find_reference_laps(Database& db, const ReferenceSearch& search);

// ---- by the names as they are stored ----------------------------------------------------------------------

struct TracedLap {
    std::int64_t lap_id = 0;
    std::string track_name;
    std::string car_name;
};
constexpr auto description(Of<TracedLap>) {
    return record("TracedLap", field<&TracedLap::lap_id>(), field<&TracedLap::track_name>(),
                  field<&TracedLap::car_name>());
}
// The newest completed lap of all that has samples.
Result<std::optional<TracedLap>> latest_traced_lap(Database& db);

}
