/*
 * Chooses a window for each axle: around the car's own ideal if there is one, else the usual one
 * if the game's row allows it for this class or for rain tyres, else none.
 */
#include "driving/readings/hot_pressures.h"

#include "driving/readings/game_cars.h"

namespace driving {

std::optional<PressureWindows> hot_pressure_windows(names::GameKind game, names::CarClass car_class,
                                                    bool on_rain_tyres,
                                                    const std::optional<PressurePerAxle>& ideal) {
    constexpr PressureWindow dry{26.5F, 27.5F}, wet{30.5F, 31.5F};
    constexpr auto around = [](float psi) { return PressureWindow{psi - 0.5F, psi + 0.5F}; };
    // This wins on rain tyres, too. An ideal of 27 in front and 26 at the rear gives 26.5 to 27.5
    // and 25.5 to 26.5.
    if (ideal) return PressureWindows{around(ideal->front()), around(ideal->back())};
    const GameCars& cars = cars_of(game);
    const bool is_known =
        on_rain_tyres ? cars.takes_usual_rain_pressure : cars.takes_usual_pressure(car_class);
    if (!is_known) return std::nullopt;
    return on_rain_tyres ? PressureWindows{wet, wet} : PressureWindows{dry, dry};
}

}
