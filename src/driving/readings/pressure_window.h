#pragma once
#include "names/games.h"

#include <functional>
#include <optional>
#include <string_view>

namespace driving {

// psi of a hot tyre, between which it works best
struct PressureWindow {
    float low = 0, high = 0;
};

// What the car's own files in the game's folder call ideal, in psi, if they say so. Never waits.
using IdealPressure = std::function<std::optional<float>(names::GameKind, std::string_view car)>;

// None: nobody knows what this car wants, and no pressure is too low or too high for it.
[[nodiscard]] std::optional<PressureWindow> pressure_window(names::GameKind game, std::string_view car,
                                                            bool wet, const IdealPressure& ideal);

}
