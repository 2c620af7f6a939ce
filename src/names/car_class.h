#pragma once
#include "names/games.h"

#include <cstdint>
#include <string_view>

namespace names {

// What kind of car it is: tyres, brakes and advice differ.
enum class CarClass : std::uint8_t {
    gt3,
    gt4,
    gte,
    hypercar,
    lmdh,
    lmp2,
    lmp3,
    lmp1,
    formula,
    touring,
    stock_car,
    cup,
    unknown
};

[[nodiscard]] CarClass car_class_from_car_name(std::string_view car);
// By the class that the game names, else by the car, else by what the game is about.
[[nodiscard]] CarClass car_class(GameKind game, std::string_view car, std::string_view class_name);

// Cups are driven in anything from a small car for the road to a GT, and the schools of formula racing in
// cars without wings. Of a car without a class nobody knows.
[[nodiscard]] bool may_lack_wings(CarClass car_class, std::string_view car);

}
