#include "driving/readings/hot_pressures.h"

#include "driving/readings/game_cars.h"

namespace driving {

std::optional<PressureWindow> hot_pressure_window(names::GameKind game, names::CarClass car_class,
                                                  bool on_rain_tyres, std::optional<float> ideal) {
    constexpr PressureWindow dry{26.5F, 27.5F}, wet{30.5F, 31.5F};
    if (ideal) return PressureWindow{*ideal - 0.5F, *ideal + 0.5F};
    const GameCars& cars = cars_of(game);
    const bool is_known =
        on_rain_tyres ? cars.takes_usual_rain_pressure : cars.takes_usual_pressure(car_class);
    return is_known ? std::optional(on_rain_tyres ? wet : dry) : std::nullopt;
}

}
