#pragma once
#include <cmath>
#include <optional>

namespace driving {

// A figure in laps that is made of a lap's number and a place on the lap: one of them may turn a moment
// before the other. What jumps by whole laps is believed after two seconds.
class SteadyLaps {
public:
    float step(float laps, double now) {
        constexpr double longest_s = 2;
        const float jump = std::round(laps - believed_.value_or(laps));
        if (jump == 0)
            off_since_.reset();
        else if (now - off_since_.emplace(off_since_.value_or(now)) < longest_s)
            laps -= jump;
        believed_ = laps;
        return laps;
    }
    // Other figures have just come up, and `step` does not go by them yet.
    [[nodiscard]] bool is_in_doubt() const { return off_since_.has_value(); }

private:
    std::optional<float> believed_;
    std::optional<double> off_since_;  // the figures say otherwise
};

}
