#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// Notices that a standing car was carried off: back to the pits, to the grid, onto the track. The game does
// not report that as the end of a lap.
class Teleport {
public:
    struct Jump {
        float from = 0, to = 0;  // fractions of the lap
    };
    // A jump counts once it has lasted for two frames, and is answered until it is settled.
    std::optional<Jump> step(const telemetry::TelemetryData& frame);
    void settled(const Jump& jump);

private:
    std::optional<float> last_moving_;  // where the car last moved
    bool suspected_ = false;
};

}
