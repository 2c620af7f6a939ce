#pragma once
#include "database/driving/brake_points.h"
#include "driving/tick/tick.h"

namespace driving {

struct DrivingSnapshot;

// Compares where the driver begins to brake with the best lap.
struct BrakePoints {
    void observe(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    std::optional<float> last_offset_m_;  // later than on the best lap
};

}
