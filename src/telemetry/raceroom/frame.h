#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/raceroom/names.h"
#include "telemetry/raceroom/page.h"
#include "telemetry/shared/lap_watch.h"

namespace telemetry::raceroom {

// What the page does not say at all times, from the last time that it did
struct CarMemory {
    std::int32_t sector = 0;
    float heading = 0;
    LapWatch laps{LapWatch::GoesBack::never};
};

// All but the names and the other cars.
[[nodiscard]] TelemetryData car_frame(Fields published, const Names& names, CarMemory& memory);

}
