#pragma once
#include <array>
#include <cstdint>
#include <optional>

namespace driving {

// km/h, each the mean of a lap's corners
struct CornerSpeeds {
    float entry = 0, apex = 0, exit = 0, slowest = 0;
};

// What the analyses know that the setup engineer wants.
struct SetupFigures {
    std::array<std::uint32_t, 3> throttle_faults{}, brake_faults{};  // of the session, by kind
    std::array<float, 2> wear_difference{};     // front, rear: percentage points that the left has worn more
    std::optional<CornerSpeeds> corner_speeds;  // of this lap so far
};

}
