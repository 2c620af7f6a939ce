#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>

namespace loop {

// A game that hangs goes on publishing its last frame: the car is fast, but does not move.
class FrozenData {
public:
    // Whether the data counts as frozen.
    bool step(const telemetry::TelemetryData& frame);

private:
    std::uint32_t still_ticks_ = 0;
    float last_distance_ = 0;
};

}
