#pragma once
#include "database/driving/pit_stops.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>

namespace driving {

// How often the driver has stopped in this session, and where the way into the pits begins.
struct PitVisits {
    std::int32_t stops = 0, last_stop_lap = 0;
    std::optional<std::int32_t> resumed_stint;  // the lap on which it began; none: the program has seen it
    std::optional<float> entry;                 // m along the lap, once the driver has driven in

    void step(const telemetry::TelemetryData& frame);
    void new_session() { *this = {.entry = entry}; }
    // The program was closed for a while in the middle of the race.
    void resume(const database::StopsSoFar& before);

    bool has_driven = false;  // since the last stop
};

}
