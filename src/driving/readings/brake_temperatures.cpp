/*
 * Picks the brake limits: those that the game tells come first, even for a formula car, then the
 * row of the game, which may itself be empty.
 */
#include "driving/readings/brake_temperatures.h"

#include "driving/readings/game_cars.h"

#include <numeric>

namespace driving {

std::optional<BrakeTemperatures> brake_temperatures_of(
    names::GameKind game, names::CarClass car_class,
    const std::optional<telemetry::WorkingTemperatures>& told) {
    if (told) {
        const auto [cold, best, hot] = *told;
        const float good_again = std::midpoint(best, hot);
        // Told 200, 400 and 600 give an optimum of 300 to 500 and critical at 750, with recovery
        // from hot at 500 and from critical at 600.
        const AxleBrakeTemperatures axle{
            cold, std::midpoint(cold, best), good_again, hot, hot + 150, good_again, hot};
        return BrakeTemperatures{axle, axle};
    }
    return car_class == names::CarClass::formula ? std::nullopt : cars_of(game).brakes;
}

}
