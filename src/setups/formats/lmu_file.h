#pragma once
#include "setups/cars/lmu_car.h"
#include "setups/formats/sectioned_setup.h"
#include "setups/managed_setup.h"

namespace setups {

// The game reads a setting that a file lacks as the car's default. So with the driver's `own_file` nothing is
// added but what we manage; only without one is every setting written.
[[nodiscard]] SectionedSetup compose_lmu_setup(const ManagedSetup& setup, VariantKey variant,
                                               const LmuCar& car,
                                               const std::optional<SectionedSetup>& own_file);
[[nodiscard]] std::string lmu_setup_text(const SectionedSetup& file);

[[nodiscard]] bool lmu_setup_has_vehicle_header(const SectionedSetup& file);
[[nodiscard]] bool lmu_setup_is_of_car(const SectionedSetup& file, const LmuCar& car);
[[nodiscard]] std::optional<BrakeBiasPoint> lmu_bias_point(const SectionedSetup& file);

}
