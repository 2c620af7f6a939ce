#pragma once
#include <array>
#include <cstdint>
#include <optional>

namespace driving {

struct SteeringFigures {
    // Corrections of the wheel a second: in the last corner, as usual, and from where they are a fault
    std::optional<float> rate, median;
    float threshold = 0;
    std::uint64_t corners = 0, corrections = 0;  // of the session
};

// From the wheel to the lateral force, in this session. There is a new reading when the delay moves to
// another frame.
struct SteeringResponseFigures {
    std::optional<float> delay_ms;  // the latest
    std::uint32_t readings = 0;
    float mean_delay_ms = 0, mean_correlation = 0;
    std::array<std::uint32_t, 10> readings_by_lag{};  // in frames
};

}
