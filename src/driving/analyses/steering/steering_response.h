#pragma once
#include "driving/steering_figures.h"
#include "driving/tick/tick.h"

#include <cstddef>
#include <optional>
#include <vector>

namespace driving {

struct DrivingSnapshot;

// How long the car takes to answer the wheel: the delay at which the lateral force is most like the
// steering. The driver hears nothing of it; it tells the setup engineer about the toe.
class SteeringResponse {
public:
    void observe(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Sample {
        float wheel, g_lat;
    };
    struct Peak {
        std::size_t lag;  // frames
        float correlation, delay_ms;
    };
    [[nodiscard]] double correlation(std::size_t lag) const;
    [[nodiscard]] std::optional<Peak> find_peak() const;

    std::vector<Sample> samples_;  // of the last two seconds
    std::optional<std::size_t> lag_;
    SteeringResponseFigures figures_;
};

}
