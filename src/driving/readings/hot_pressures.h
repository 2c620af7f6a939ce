#pragma once
#include "names/car_class.h"

#include <functional>
#include <optional>
#include <string_view>

namespace driving {

// psi, of tyres at their working temperature.
struct PressureWindow {
    float low, high;

    [[nodiscard]] constexpr float middle() const { return (low + high) / 2; }
};

// What the car's own files in the game's folder call ideal, in psi, if they say so. Never waits.
using IdealPressure = std::function<std::optional<float>(names::GameKind, std::string_view car)>;

// None where nobody knows what a car wants: a formula car is right at 21 psi, where a GT3 car has a puncture.
// `ideal`: what the car's own files say (Assetto Corsa).
[[nodiscard]] constexpr std::optional<PressureWindow> hot_pressure_window(names::GameKind game,
                                                                          names::CarClass car_class,
                                                                          bool on_rain_tyres,
                                                                          std::optional<float> ideal = {}) {
    using enum names::CarClass;
    constexpr PressureWindow dry{26.5F, 27.5F}, wet{30.5F, 31.5F};
    if (ideal) return PressureWindow{*ideal - 0.5F, *ideal + 0.5F};
    if (game == names::GameKind::ACC) return on_rain_tyres ? wet : dry;
    const bool is_gt = car_class == gt3 || car_class == gt4 || car_class == gte || car_class == cup;
    const bool is_known =
        game == names::GameKind::AC ? car_class == gt3 : game == names::GameKind::AMS2 && is_gt;
    return is_known && !on_rain_tyres ? std::optional(dry) : std::nullopt;
}

}
