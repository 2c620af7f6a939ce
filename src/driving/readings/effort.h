#pragma once
#include "coaching/segments/reference_trace.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// How hard the driver tries: on his way home, or to let the tires cool, he is slower on the straights, too. A
// mistake costs time in a corner.
class Effort {
public:
    // Whether he takes it easy on this lap. `best`: his best one; none: nobody knows.
    [[nodiscard]] bool step(const telemetry::TelemetryData& frame, const coaching::ReferenceTrace* best,
                            double now);

private:
    struct Straights {
        double driven_s = 0, on_best_s = 0;  // for the same way
        double slow_s = 0;                   // ... of it, not just behind one bad corner
    };
    std::int32_t lap_ = 0;
    float distance_ = 0;            // m
    std::optional<double> before_;  // s
    Straights lately_;              // on this lap
};

}
