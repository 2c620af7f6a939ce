#pragma once
#include "driving/tick/tick.h"

#include <vector>

namespace coaching {
struct MessageQueue;
}

namespace driving {

// Whether the driver is back on the pace.
struct LapPace {
    double time = 0;  // s
    bool is_clean = false;
    std::optional<double> best;
};

// What the step and the queue know of each other. The queue reads no frame, and is not free on every tick.
struct QueueContext {
    void tell(coaching::MessageQueue& queue, const std::vector<std::uint8_t>& priority_corners,
              const Tick& tick);
    void learn(const coaching::MessageQueue& queue);

    // For the queue, once it is free
    std::optional<LapPace> untold_lap;

    // As the queue has it
    std::optional<double> asked_to_save_at;  // s, of Tick::now
    bool asked_to_save_fuel = false;
    coaching::TrackSurface surface = coaching::TrackSurface::dry;
};

}
