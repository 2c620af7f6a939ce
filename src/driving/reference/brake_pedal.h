#pragma once
#include "database/driving/brake_points.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// Follows the brake pedal, and notes where the driver begins to brake and lets go after braking in
// earnest.
class BrakePedal {
public:
    void step(const telemetry::TelemetryData& frame, double now);

    // In this tick
    std::optional<database::BrakePointRow> pressed;
    std::optional<database::BrakeReleaseRow> released;

private:
    bool braking_ = false;
    double since_ = 0;
    float peak_ = 0;
};

}
