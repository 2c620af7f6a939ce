#pragma once
#include "driving/analyses/car/laps_here.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

namespace driving {

// Remembers where the rear slid much more than it usually does, and warns there on the next lap.
struct SlipMap {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines) const;
    void new_session();

private:
    // The most that the rear slid on a short piece of the lap
    struct Slide {
        std::uint32_t piece;
        float angle;  // rad
    };
    using Lap = std::vector<Slide>;

    void add_slide(const telemetry::TelemetryData& frame);
    void learn(Lap lap);

    LapsHere laps_;
    Lap lap_;
    std::deque<Lap> last_laps_;
    std::vector<float> places_;   // m, where a warning is due on this lap
    std::optional<float> ahead_;  // ... and the one that the car is coming to
};

}
