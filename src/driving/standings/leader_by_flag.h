#pragma once
#include "driving/laps/laps_to_go.h"

#include <cstdint>
#include <optional>

namespace driving {

// Who leads a race by laps, where a game tells nothing of the other cars: whenever he is about to lap the
// driver, a blue flag shows where he is, and how fast he has been so far.
class LeaderByFlag {
public:
    // With every frame. `pace`: s, of the driver's normal lap. None: he has not come by yet, or the race was
    // not seen from its start.
    [[nodiscard]] std::optional<PlaceInRace> step(const telemetry::TelemetryData& frame, float pace);

private:
    void follow_clock(const telemetry::TelemetryData& frame);

    std::optional<double> driven_s_;  // since the start
    std::int32_t clock_ms_ = 0;       // the lap's, when it was last seen
    double own_laps_ = 0;
    std::int32_t flags_ = 0;  // that were his
    double lap_s_ = 0;        // of his, on average
};

}
