#pragma once
#include "telemetry/lmu/rest/live_values.h"
#include "telemetry/lmu/scene.h"

namespace telemetry::lmu {

struct Standings {
    SessionOpponents opponents;
    std::size_t unmatched = 0;  // cars that the rows do not know
};
[[nodiscard]] Standings standings(const Scene& scene, const StandingRows& rows);

}
