#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace loop {

// The coach introduces itself ten seconds after the driver has set off.
class IntroTimer {
public:
    // True while an intro is due.
    bool step(const telemetry::TelemetryData& frame, double now);
    void reset() { driving_since_.reset(); }

private:
    std::optional<double> driving_since_;
};

}
