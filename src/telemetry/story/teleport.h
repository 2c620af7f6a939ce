#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/story/drive_events.h"

#include <optional>

namespace telemetry {

// Notices that a standing car was carried off. The game does not report that as the end of a lap.
class Teleport {
public:
    // A jump counts once it has lasted for two frames.
    std::optional<CarriedOff> step(const TelemetryData& frame);

private:
    std::optional<float> last_moving_;  // where the car last moved
    bool suspected_ = false;
};

}
