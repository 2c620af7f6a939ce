#pragma once
#include "names/car_class.h"

#include <array>
#include <functional>
#include <optional>
#include <string_view>

namespace driving {

// psi, of tyres at their working temperature.
struct PressureWindow {
    float low, high;

    [[nodiscard]] constexpr float middle() const { return (low + high) / 2; }
};

using PressurePerAxle = std::array<float, 2>;  // psi, front and rear

struct PressureWindows {
    PressureWindow front, rear;

    [[nodiscard]] constexpr const PressureWindow& of(std::size_t wheel) const {
        return wheel < 2 ? front : rear;
    }
};

// What the car's own files in the game's folder call ideal, if they say so. Never waits.
using IdealPressures = std::function<std::optional<PressurePerAxle>(names::GameKind, std::string_view car)>;

// None where nobody knows what a car wants. `ideal`: what the car's own files say (Assetto Corsa).
[[nodiscard]] std::optional<PressureWindows> hot_pressure_windows(
    names::GameKind game, names::CarClass car_class, bool on_rain_tyres,
    const std::optional<PressurePerAxle>& ideal = {});

}
