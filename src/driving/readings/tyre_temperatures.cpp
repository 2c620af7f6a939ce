/*
 * Chooses the temperature limits for a car's tyres and reads how warm the tyres are.
 * `tyre_temperatures_now` takes limits told by the game first, then those of the compound, then
 * those of the class. `no_grip_below` starts from its cold limit and lowers it where the game has
 * a more forgiving range.
 */
#include "driving/readings/tyre_temperatures.h"

#include "driving/readings/game_cars.h"
#include "driving/readings/wheel_readings.h"

#include <algorithm>
#include <numeric>

namespace driving {

TyreTemperatures TyreTemperatures::lowered_for_wet(float wetness) const {
    // Put as a negation so that NaN, too, leaves the limits as they are.
    if (!(wetness >= 0.05F)) return *this;
    // A wetness of 0.5 takes off 15 °C, so a cold limit of 70 becomes 55; 30 is the most.
    const float by = std::min(wetness, 1.0F) * 30;
    return {cold - by, optimal_min - by, optimal_max - by, hot - by, critical - by};
}

TyreTemperatures tyre_temperatures_of(names::CarClass car_class,
                                      const std::optional<telemetry::WorkingTemperatures>& told) {
    using enum names::CarClass;
    // Told 70, 85 and 100 give an optimum of 77.5 to 92.5 and critical at 105. The class plays no
    // part then.
    if (told)
        return {told->cold, std::midpoint(told->cold, told->best), std::midpoint(told->best, told->hot),
                told->hot, told->hot + 5};
    switch (car_class) {
        case gt4:
        case touring: return {65, 75, 90, 95, 100};
        case hypercar:
        case lmdh: return {70, 75, 90, 95, 100};
        case lmp3: return {75, 85, 95, 100, 105};
        case lmp1: return {75, 85, 100, 105, 115};
        case formula: return {80, 90, 110, 115, 120};
        case stock_car: return {70, 80, 100, 110, 120};
        default: return {70, 80, 95, 100, 105};
    }
}

TyreTemperatures tyre_temperatures_now(const telemetry::TelemetryData& frame, names::GameKind game) {
    const names::CarClass car = car_class_of(frame, game);
    const bool is_formula = car == names::CarClass::formula;
    // Stands before the compound is looked at, so told limits hold for wets as well.
    if (frame.tyre_working_temps) return tyre_temperatures_of(car, frame.tyre_working_temps);
    switch (frame.tyre()) {
        case telemetry::Tyre::intermediate:
            return is_formula ? TyreTemperatures{55, 60, 75, 85, 90} : TyreTemperatures{45, 55, 75, 85, 90};
        case telemetry::Tyre::wet:
            return is_formula ? TyreTemperatures{45, 50, 65, 75, 80} : TyreTemperatures{35, 45, 65, 75, 80};
        case telemetry::Tyre::dry: return tyre_temperatures_of(car);
        case telemetry::Tyre::unknown: break;
    }
    // Only for an unknown compound does the wetness shift the limits; a tyre known to be dry keeps
    // its own on a wet track.
    return tyre_temperatures_of(car).lowered_for_wet(frame.wetness());
}

float no_grip_below(const telemetry::TelemetryData& frame, names::GameKind game) {
    const float cold = tyre_temperatures_now(frame, game).cold;
    const auto car = car_class_of(frame, game);
    const auto range = grip_range_of(game, car, frame.on_wet_compound());
    // The range can lower the limit but never raise it: 70 with a range from 65 gives 65.
    return range ? std::min(cold, range->cold) : cold;
}

const telemetry::Wheels* tyre_temperatures(const telemetry::TelemetryData& frame) {
    // The core goes before the surface, for all four wheels together, so one answer never mixes
    // the two.
    const telemetry::Wheels* core = frame.tyre_core_temp.if_told();
    return core ? core : frame.tyre_surface_temp.if_told();
}

std::optional<float> mean_tyre_temperature(const telemetry::TelemetryData& frame) {
    const telemetry::Wheels* wheels = tyre_temperatures(frame);
    return wheels ? std::optional(mean_of_wheels(*wheels)) : std::nullopt;
}

}
