#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/lmu/rest/live_values.h"
#include "telemetry/lmu/road_positions.h"

namespace telemetry::lmu {

// What the game says about the car. The signals that take several frames are missing.
[[nodiscard]] TelemetryData car_frame(const Scene& scene, const RoadPositions& road, const LiveValues& live);

}
