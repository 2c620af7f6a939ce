#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/lmu/scene.h"

namespace telemetry::lmu {

// What the blocks say about the car. The signals that take several frames are missing.
[[nodiscard]] TelemetryData car_frame(const Scene& scene);

// 0 for a tyre of which the game says nothing
[[nodiscard]] float wear_percent(double tread_left);

}
