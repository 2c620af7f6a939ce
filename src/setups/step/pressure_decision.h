#pragma once
#include "setups/rules/pressure_rule.h"

namespace setups {

enum class PressureVerdict : std::uint8_t {
    corrected,
    no_streak,
    deadband,
    tail_disagrees,
    window_too_young,
    bad_anchor
};
constexpr auto description(Of<PressureVerdict>) {
    return enumeration("PressureVerdict", "corrected", "no_streak", "deadband", "tail_disagrees",
                       "window_too_young", "bad_anchor");
}

inline constexpr float pressure_deadband_psi = 0.1F;

struct WheelDecision {
    PressureVerdict verdict;
    float deviation;  // psi that the hot pressure is short of its target
    float step = 0;   // for the cold pressure
};

// Of a wheel with samples. Three laps of them allow a small step; a pressure that has settled, the whole one.
[[nodiscard]] WheelDecision decide_pressure(std::size_t wheel, const rules::HotPressures& hot, float cold,
                                            float target, std::int32_t lap);

}
