#pragma once
#include "driving/focus/steering_reversals.h"
#include "driving/step/tick.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

// How often the driver corrects the steering in a corner.
struct CornerSteering {
    void observe(const Tick& tick);

    // In the last corners, beside what is usual for this driver: 1 is as always, 2 twice as often. None until
    // many corners have shown what is usual.
    [[nodiscard]] std::optional<float> beside_usual() const;
    [[nodiscard]] std::uint64_t at_speed() const { return at_speed_; }  // corrections above 150 km/h

private:
    struct Corner {
        double since;
        SteeringReversals wheel;
        int corrections = 0;
    };
    std::optional<Corner> corner_;
    std::deque<double> rates_;  // corrections a second in each corner, oldest first
    std::uint64_t at_speed_ = 0;
};

}
