/*
 * Converts between Le Mans Ultimate's clicks and psi, and from litres to clicks. For pressures,
 * per_wheel_setup_values() starts from constants of the car's class and lets the garage overwrite
 * them wheel by wheel; psi() and click() work on the result. Fuel has no constants to start from,
 * so lmu_fuel_click() counts from the level that the garage shows.
 */
#include "setups/cars/lmu_clicks.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "telemetry/lmu/conversions.h"

namespace setups {
namespace {

constexpr auto psi_per_kpa = static_cast<float>(telemetry::lmu::psi_per_kpa);

// The offset is the pressure at click 0. Without a max_click the scale has no upper end.
LmuWheelPressure pressure_of_class(std::optional<names::LmuClass> car_class) {
    if (!car_class) return {.offset_kpa = 136};
    switch (*car_class) {
        case names::LmuClass::hypercar: return {.max_click = 35, .offset_kpa = 131};
        case names::LmuClass::lmp2: return {.max_click = 30, .offset_kpa = 136};
        case names::LmuClass::gt3: return {.max_click = 74, .offset_kpa = 136};
        default: return {.offset_kpa = 140};
    }
}

std::optional<names::LmuClass> class_of(const LmuCar& car) {
    if (const auto known = names::lmu_car_class(car.model)) return known;
    // The class is enough for a pressure scale, even where the model stays unknown.
    return car.loaded && car.loaded->scoring_class == "LMP3" ? std::optional(names::LmuClass::lmp3)
                                                             : std::nullopt;
}

// "75.0L", "75.0L (21 laps)"
std::optional<float> litres_in(std::string_view text) {
    const std::size_t unit = text.find('L');
    const auto litres =
        unit == std::string_view::npos ? std::nullopt : number_from<float>(trim(text.substr(0, unit)));
    // An infinite value or a NaN must not reach the rounding in lmu_fuel_click().
    return litres && std::isfinite(*litres) ? litres : std::nullopt;
}

}

float LmuWheelPressure::psi(std::int32_t click) const {
    return (static_cast<float>(click) + offset_kpa) * psi_per_kpa;
}

std::int32_t LmuWheelPressure::click(float psi) const {
    // For 20 psi and an offset of 131 this is about 137.9 - 131 = 6.9, so click 7.
    const std::int32_t raised = std::max(rounded(psi / psi_per_kpa - offset_kpa), min_click);
    return std::min(raised, max_click.value_or(raised));
}

LmuWheelPressures per_wheel_setup_values(const LmuCar& car) {
    LmuWheelPressures wheels;
    wheels.fill(pressure_of_class(class_of(car)));
    for (std::size_t i = 0; i < wheels.size(); ++i) {
        const auto shown = car.setting(telemetry::lmu::wheel_key("WM_PRESSURE", i));
        if (!shown) continue;
        wheels[i].min_click = shown->min;
        wheels[i].max_click = shown->max;
        // 150 kPa shown at click 14 give an offset of 136. If the text cannot be read, the offset
        // of the class stays, with the garage's range.
        if (const auto kpa = telemetry::lmu::parse_kpa_value(shown->text))
            wheels[i].offset_kpa = *kpa - static_cast<float>(shown->current);
    }
    return wheels;
}

PerWheel<float> lmu_min_wheel_psi(const LmuWheelPressures& wheels) {
    PerWheel<float> lowest{};
    std::ranges::transform(wheels, lowest.begin(),
                           [](const auto& wheel) { return wheel.psi(wheel.min_click); });
    return lowest;
}

std::int32_t lmu_fuel_click(const LmuCar& car, float litres) {
    const auto level = car.setting(telemetry::lmu::fuel_level);
    const auto shown = level ? litres_in(level->text) : std::nullopt;
    // Without a readable level the litres themselves serve as the click.
    if (!shown) return saturated<std::int32_t>(litres);
    // Takes a click as one litre: at click 70 showing "75.0L", 60 litres give 70 - 15 = 55.
    return clamp_param_index(saturating_sum(level->current, rounded(litres - *shown)), *level);
}

}
