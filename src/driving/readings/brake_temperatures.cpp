#include "driving/readings/brake_temperatures.h"

#include "driving/readings/game_cars.h"

namespace driving {

std::optional<BrakeTemperatures> brake_temperatures_of(names::GameKind game, names::CarClass car_class) {
    return car_class == names::CarClass::formula ? std::nullopt : cars_of(game).brakes;
}

}
