#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <array>
#include <cstdint>
#include <optional>

namespace loop {

// A game that hangs goes on publishing its last frame: the car is fast, but nothing of it moves.
class FrozenData {
public:
    // Whether the data counts as frozen.
    bool step(const telemetry::TelemetryData& frame);

private:
    // Some games tell no distance before the line, and a car may go at its top speed for long.
    struct Seen {
        std::array<float, 3> distance_speed_revs{};
        std::optional<telemetry::Vec3> place;
        bool operator==(const Seen&) const = default;
    };
    std::uint32_t still_ticks_ = 0;
    Seen last_;
};

}
