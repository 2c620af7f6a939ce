#pragma once
#include "setups/cars/lmu_car.h"
#include "setups/clicks.h"

// Le Mans Ultimate's clicks for what we keep in psi and litres.
namespace setups {

// A click is one kPa.
struct LmuWheelPressure {
    std::int32_t min_click = 0;
    std::optional<std::int32_t> max_click;
    float offset_kpa = 0;

    [[nodiscard]] float psi(std::int32_t click) const;
    [[nodiscard]] std::int32_t click(float psi) const;  // within its range
};
using LmuWheelPressures = PerWheel<LmuWheelPressure>;

// As the garage shows them, else those of the car's class.
[[nodiscard]] LmuWheelPressures per_wheel_setup_values(const LmuCar& car);
[[nodiscard]] PerWheel<float> lmu_min_wheel_psi(const LmuWheelPressures& wheels);

// Of a car without virtual energy. Its first click is a few litres, which only the garage can tell.
[[nodiscard]] std::int32_t lmu_fuel_click(const LmuCar& car, float litres);

}
