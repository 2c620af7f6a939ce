#pragma once
#include "telemetry/acc/pages.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::acc {

// The time of the sector that has ended. The game adds them up: behind the second one it tells both together.
class SectorTimes {
public:
    std::int32_t step(std::int32_t sector, std::int32_t published);  // ms; 0: not known

private:
    std::optional<std::int32_t> published_;
    std::int32_t time_ = 0;
};

// What the pages say about the driver's own car. `last_heading` is kept by a car that stands still.
[[nodiscard]] TelemetryData car_frame(const Pages& pages, float track_length, float last_heading);

}
