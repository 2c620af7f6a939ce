#pragma once
#include "driving/tick/tick.h"

#include <span>
#include <vector>

namespace driving {

// The last three seconds, one sample a frame.
class ThrottleHistory {
public:
    struct Sample {
        double time;            // s
        float throttle, wheel;  // wheel: degrees, to whichever side
        float boost, brake;
        std::int32_t gear;
        double rate = 0;  // of the throttle, pedals a second
        double change_of_rate = 0;
    };
    void add(const Tick& tick);
    // Empty while there are not that many.
    [[nodiscard]] std::span<const Sample> newest(std::size_t count) const;
    [[nodiscard]] const Sample& now() const { return samples_.back(); }

private:
    std::vector<Sample> samples_;
};

}
