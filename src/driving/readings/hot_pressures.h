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

// None where nobody knows what a car wants. `ideal`: what the car's own files say (Assetto Corsa).
[[nodiscard]] std::optional<PressureWindow> hot_pressure_window(names::GameKind game,
                                                                names::CarClass car_class, bool on_rain_tyres,
                                                                std::optional<float> ideal = {});

}
