#pragma once
#include "driving/readings/wheel_readings.h"
#include "driving/tick/cooldown.h"

#include <cstddef>
#include <deque>

namespace driving {

// The readings of each wheel over the last minutes, as the means of ten seconds; 0 where there was none.
class WheelHistory {
public:
    // Every tick. True: there is one sample more.
    bool add(const telemetry::Wheels& wheels, double now);

    [[nodiscard]] std::size_t size() const { return samples_.size(); }
    // Of so many samples, which end so many before the newest
    [[nodiscard]] telemetry::Wheels mean(std::size_t count, std::size_t before_newest = 0) const;
    // As it was then, or as long ago as is known
    [[nodiscard]] const telemetry::Wheels& ago(double seconds) const;

private:
    struct Sum {
        telemetry::Wheels sums{}, counts{};

        void add(const telemetry::Wheels& wheels);
        [[nodiscard]] telemetry::Wheels mean() const;
    };
    std::deque<telemetry::Wheels> samples_;  // oldest first
    Sum open_;
    Cooldown sample_{10};
};

}
