/*
 * Finds the pressure window of a car and how low a single wheel may go. A window given by AC comes
 * first; otherwise the dry defaults pass through the hook of the game's garage, if it has one. The
 * floors build on that window and reach below it only for dry tyres of the usual kind.
 */
#include "setups/cars/pressure_limits.h"

#include "setups/cars/acc_catalogue.h"
#include "setups/garages/garage.h"

namespace setups {

PressureTargets pressure_targets_for_car(names::GameKind game, std::string_view car,
                                         const std::optional<AcPressureWindow>& ac_window) {
    if (ac_window) {
        const auto [front, rear] = ac_window->ideal_hot_psi;
        // The gains are not named here and keep their dry defaults. Ideals of 26 front and 28 rear
        // give a difference of 2, which hot_psi() adds back for the rear wheels.
        return {.target_hot_psi = front,
                .min_cold_psi = ac_window->min_cold_psi,
                .max_cold_psi = ac_window->max_cold_psi,
                .rear_above_front_psi = rear - front};
    }
    PressureTargets targets;
    if (const Garage& garage = garage_or_none(game); garage.move_dry_window)
        garage.move_dry_window(targets, car);
    return targets;
}

PressureTargets param_limits_for_kind(PressureTargets targets, names::GameKind game, std::string_view car,
                                      const LmuCar& lmu) {
    if (const Garage& garage = garage_or_none(game); garage.move_window)
        garage.move_window(targets, car, lmu);
    return targets;
}

float clamp_to_catalogue_min_pressure(names::GameKind game, std::string_view car, bool wet, float floor) {
    return garage_or_none(game).has_usual_tyres && !wet ? std::fmin(floor, catalogue_min_pressure(car))
                                                        : floor;
}

float single_wheel_pressure_floor(names::GameKind game, std::string_view car, bool wet, float window_floor,
                                  float current, bool is_lowering) {
    const float floor = clamp_to_catalogue_min_pressure(game, car, wet, window_floor);
    // With a floor of 20 and a window from 23.5, a wheel being raised from 22 gets 22, from 25
    // gets 23.5, from 19 gets 20. The floor is never above window_floor, as std::clamp demands.
    return is_lowering ? floor : std::clamp(current, floor, window_floor);
}

}
