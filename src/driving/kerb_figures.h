#pragma once
#include <cstdint>

namespace driving {

// How hard the car has met the kerbs since it left the pits. A severity of 1, the most, is a jolt of 2 g.
struct KerbFigures {
    static constexpr float full_scale_ms2 = 19.62F;

    std::uint32_t stint = 0;  // another number: the figures have begun anew
    std::uint32_t contacts = 0;
    std::uint32_t samples = 0;  // contacts with a jolt
    float mean_severity = 0, peak_severity = 0;
};

}
