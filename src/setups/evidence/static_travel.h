#pragma once
#include "setups/evidence/moment.h"

namespace setups::evidence {

// How far the suspension is pressed by the car's weight alone: in the pit lane, or on the grid.
class StaticTravel {
public:
    void see(const Moment& moment);
    [[nodiscard]] const std::optional<PerWheel<float>>& mm() const { return learned_; }

private:
    PerWheel<float> mean_{};
    int samples_ = 0;
    std::optional<PerWheel<float>> learned_;
};

}
