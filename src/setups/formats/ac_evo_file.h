#pragma once
#include "setups/cars/ac_evo_limits.h"
#include "setups/formats/ac_evo_setup.h"
#include "setups/managed_setup.h"

namespace setups {

// Pressures and fuel go to practice_dry alone.
void fill_setup_from_record(ManagedSetup& setup, const AcEvoSetup& record, const RawCarLimits& limits);

// The baseline, moved by what the setup differs from it. So nothing is lost to the rounding of clicks.
[[nodiscard]] AcEvoSetup compose_ac_evo_setup(const ManagedSetup& setup, VariantKey variant,
                                              const AcEvoSetup& baseline, const RawCarLimits& limits);

}
