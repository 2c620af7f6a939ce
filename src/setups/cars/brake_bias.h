#pragma once
#include "base/result.h"
#include "names/games.h"
#include "setups/cars/lmu_car.h"
#include "setups/managed_setup.h"

#include <span>

// From percent on the front axle to what each simulator's file holds.
namespace setups {

struct BiasScale {
    float zero = 50, step = 0.2F;  // percent at click 0, and for each click; in LMU it falls
    std::optional<std::int32_t> max_click;

    [[nodiscard]] float percent(std::int32_t click) const { return zero + static_cast<float>(click) * step; }
    [[nodiscard]] std::int32_t click(float percent) const;  // within its range
};

// In the percent that ACC reports, not those that it shows. Of an unknown car a guess, which is logged.
[[nodiscard]] BiasScale acc_bias_scale(std::string_view car);
[[nodiscard]] std::int32_t acc_bias_click(std::string_view car, float percent);

// LMU tells no scale: it is the line through the points that were seen. None with fewer than two different
// clicks, an error when they contradict each other.
[[nodiscard]] Result<std::optional<BiasScale>> fit_clicks_to_percent(std::span<const BrakeBiasPoint> points);

// None when the car does not let one change it, or neither a baseline nor the car has told one.
[[nodiscard]] std::optional<std::int32_t> ac_front_bias(const ManagedSetup& setup, VariantKey variant);

// What the car has once the file is loaded. None: the file does not carry it. `lmu` counts only in that game.
[[nodiscard]] std::optional<float> brake_bias_in_file(names::GameKind game, const ManagedSetup& setup,
                                                      VariantKey variant, const LmuCar& lmu);

}
