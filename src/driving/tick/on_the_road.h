#pragma once
#include "driving/tick/tick.h"

namespace driving {

// Also on a lap from the pits or of a race's start, on which no corner and no lap time is judged
[[nodiscard]] inline bool is_on_the_road(const Tick& tick) {
    return (tick.analysis_enabled || tick.phase == telemetry::LapPhase::OutLap) && !tick.in_pits;
}

}
