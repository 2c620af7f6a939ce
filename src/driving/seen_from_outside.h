#pragma once
#include <memory>

namespace telemetry {
struct TelemetryData;
}

namespace driving {

struct DrivingSnapshot;

// While the driver sits in the garage, or a team-mate drives, the driving step makes no new snapshot, and the
// session goes on: what was known when he got out, with the game's own standings of now.
[[nodiscard]] std::shared_ptr<const DrivingSnapshot> seen_from_outside(DrivingSnapshot known,
                                                                       const telemetry::TelemetryData& frame);

}
