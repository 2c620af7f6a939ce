#pragma once
#include "telemetry/acc/pages.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::acc {

// What the pages say about the driver's own car. `last_heading` is kept by a car that stands still.
[[nodiscard]] TelemetryData car_frame(const Pages& pages, float track_length, float last_heading);

}
