/*
 * Gives one game fixed windows for dry and wet, and the others half a psi to either side of the
 * car's ideal, if one is told.
 */
#include "driving/readings/pressure_window.h"

namespace driving {

std::optional<PressureWindow> pressure_window(names::GameKind game, std::string_view car, bool wet,
                                              const IdealPressure& ideal) {
    constexpr float to_either_side = 0.5F;
    if (game == names::GameKind::ACC)
        return wet ? PressureWindow{30.5F, 31.5F} : PressureWindow{26.5F, 27.5F};
    // In the wet the ideal is not asked for, so there is no window. An empty function must not be
    // called: it would throw.
    const auto psi = ideal && !wet ? ideal(game, car) : std::nullopt;
    return psi ? std::optional(PressureWindow{*psi - to_either_side, *psi + to_either_side}) : std::nullopt;
}

}
