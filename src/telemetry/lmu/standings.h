#pragma once
#include "telemetry/lmu/rest/live_values.h"
#include "telemetry/lmu/road_positions.h"

namespace telemetry::lmu {

struct Standings {
    SessionOpponents opponents;
    std::size_t unmatched = 0;  // cars that the rows do not know
};
[[nodiscard]] Standings standings(const Scene& scene, const RoadPositions& road, const StandingRows& rows);

}
