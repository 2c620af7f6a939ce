#pragma once
#include "setups/evidence/moment.h"

namespace setups::evidence {

// The travel in mm at which a wheel is on its stop, where anything tells.
using BottomingLimits = PerWheel<std::optional<float>>;

[[nodiscard]] inline std::optional<float> limit_of_axle(const BottomingLimits& limits, std::size_t axle) {
    return limits[2 * axle] ? limits[2 * axle] : limits[2 * axle + 1];
}

// Counts how often an axle runs out of travel. One frame is no contact: games send spikes.
class Bottoming {
public:
    void see(const Moment& moment, const BottomingLimits& limits, EventCounts& events);
    void log_stint(const BottomingLimits& limits, const EventCounts& events) const;

private:
    PerWheel<float> full_travel_{}, travel_{}, peaks_{};
    PerWheel<bool> is_on_stop_{};
};

}
