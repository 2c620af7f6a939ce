#pragma once
#include "setups/evidence/moment.h"

namespace setups::evidence {

// Counts slides of the front and of the rear. Games scale their slip as they like, so a slide is what this
// car does in only three ticks of a hundred.
class SlipBalance {
public:
    void see(const Moment& moment, EventCounts& events);
    [[nodiscard]] std::optional<float> threshold() const { return threshold_; }

private:
    void sample(float size);
    void learn();

    std::array<float, 1024> samples_{};  // spread evenly over all that was driven
    std::size_t kept_ = 0;
    std::uint64_t stride_ = 1, ticks_ = 0;
    std::optional<float> threshold_, logged_;
    std::array<EventLatch, 4> latches_;
};

}
