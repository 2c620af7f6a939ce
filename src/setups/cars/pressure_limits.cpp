#include "setups/cars/pressure_limits.h"

#include "setups/cars/acc_catalogue.h"

namespace setups {
namespace {

using names::GameKind;

constexpr float no_limit = std::numeric_limits<float>::max();

std::pair<float, float> lmu_window(const LmuWheelPressures& wheels) {
    float highest = -no_limit;
    for (const LmuWheelPressure& wheel : wheels)
        highest = std::max(highest, wheel.max_click ? wheel.psi(*wheel.max_click) : no_limit);
    return {std::ranges::min(lmu_min_wheel_psi(wheels)), highest};
}

std::optional<std::pair<float, float>> range_in_psi(GameKind game, std::string_view car) {
    const auto range = param_range_for_car(game, car).value_or(CarSetupLimits())[Slot::tyre_pressure];
    if (!range || !range->min || !range->max) return std::nullopt;
    return std::pair(*range->lowest(), *range->highest());
}

std::optional<std::pair<float, float>> cold_window(GameKind game, std::string_view car, const LmuCar& lmu) {
    if (game == GameKind::RaceRoom) return std::pair(20.0F, no_limit);
    if (game == GameKind::LMU) return lmu_window(per_wheel_setup_values(lmu));
    return game == GameKind::ACEvo ? range_in_psi(game, car) : std::nullopt;
}

}

PressureTargets pressure_targets_for_car(GameKind game, std::string_view car,
                                         const std::optional<AcPressureWindow>& ac_window) {
    if (ac_window)
        return {.target_hot_psi = ac_window->ideal_hot_psi,
                .min_cold_psi = ac_window->min_cold_psi,
                .max_cold_psi = ac_window->max_cold_psi};
    PressureTargets targets;
    if (game == GameKind::ACC) targets.min_cold_psi += catalogue_min_pressure(car) - usual_min_pressure;
    // The usual window is ACC's. Most cars of AC run below it, its GT3 cars at about 18 psi.
    if (const auto range = game == GameKind::AC ? range_in_psi(game, car) : std::nullopt)
        std::tie(targets.min_cold_psi, targets.max_cold_psi) = *range;
    return targets;
}

PressureTargets param_limits_for_kind(PressureTargets targets, GameKind game, std::string_view car,
                                      const LmuCar& lmu) {
    if (const auto window = cold_window(game, car, lmu))
        std::tie(targets.min_cold_psi, targets.max_cold_psi) = *window;
    return targets;
}

float clamp_to_catalogue_min_pressure(GameKind game, std::string_view car, bool wet, float floor) {
    return game == GameKind::ACC && !wet ? std::fmin(floor, catalogue_min_pressure(car)) : floor;
}

float single_wheel_pressure_floor(GameKind game, std::string_view car, bool wet, float window_floor,
                                  float current, bool is_lowering) {
    const float floor = clamp_to_catalogue_min_pressure(game, car, wet, window_floor);
    return is_lowering ? floor : std::clamp(current, floor, window_floor);
}

}
