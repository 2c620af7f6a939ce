#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <deque>

namespace driving {

// Notices that the car has spun: thrown from one side to the other, and suddenly slow.
class SpinWatch {
public:
    // Called on every tick. True once a spin.
    [[nodiscard]] bool step(const telemetry::TelemetryData& frame, double now);

private:
    struct Motion {
        double at;
        float speed, g_lat;
    };
    std::deque<Motion> lately_;
    bool has_spun_ = false;  // and is not back at speed
};

}
