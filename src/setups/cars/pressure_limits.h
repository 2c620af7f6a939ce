#pragma once
#include "names/games.h"
#include "setups/cars/ac_car_files.h"
#include "setups/cars/lmu_clicks.h"

namespace setups {

// The initial values are those of dry tyres.
struct PressureTargets {
    float air_gain = -0.05F, track_gain = -0.08F;  // cold psi for each degree
    float target_hot_psi = 27.0F;
    float min_cold_psi = 23.5F, max_cold_psi = 27.5F;
    float rear_above_front_psi = 0;  // hot

    [[nodiscard]] constexpr float hot_psi(std::size_t wheel) const {
        return target_hot_psi + (wheel < 2 ? 0 : rear_above_front_psi);
    }
};
inline constexpr PressureTargets wet_pressure_targets{-0.06F, -0.13F, 31.0F, 27.0F, 30.0F};
inline constexpr float psi_per_degree = 0.1F;  // that a cold tyre needs less in warmer air

[[nodiscard]] PressureTargets pressure_targets_for_car(names::GameKind game, std::string_view car,
                                                       const std::optional<AcPressureWindow>& ac_window);

// The cold window of the simulators whose tyres do not work in the usual one. `lmu` counts only in that game.
[[nodiscard]] PressureTargets param_limits_for_kind(PressureTargets targets, names::GameKind game,
                                                    std::string_view car, const LmuCar& lmu);

// A measured pressure of a dry ACC tyre may go below the window, down to the car's first click.
[[nodiscard]] float clamp_to_catalogue_min_pressure(names::GameKind game, std::string_view car, bool wet,
                                                    float floor);
// How low a change of one wheel may end. One that raises it does not make it jump into the window.
[[nodiscard]] float single_wheel_pressure_floor(names::GameKind game, std::string_view car, bool wet,
                                                float window_floor, float current, bool is_lowering);

}
