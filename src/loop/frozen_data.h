#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <array>
#include <cstdint>

namespace loop {

// A game that hangs goes on publishing its last frame: the car is fast, but nothing of it moves.
class FrozenData {
public:
    // Whether the data counts as frozen.
    bool step(const telemetry::TelemetryData& frame);

private:
    std::uint32_t still_ticks_ = 0;
    std::array<float, 3> last_{};  // distance, speed and revs: some games tell no distance before the line
};

}
