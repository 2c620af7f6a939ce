#pragma once
#include "setups/baselines/baseline_lookup.h"

// Where the setup of a car on a track starts.
namespace setups {

// A dry one is made a little safer than the table has it, but for the levers that were `already_moved` on
// what was measured.
[[nodiscard]] std::optional<ManagedSetup> baseline_setup_for(const BaselineQuestion& question,
                                                             const std::set<SetupParameter>& already_moved);

// Back to the baseline, but for what was calibrated in the car: pressures, brake bias, the tyre set. Without
// one it stays as it is: false.
bool auto_populate_setup(ManagedSetup& setup, const BaselineQuestion& question,
                         const std::set<SetupParameter>& already_moved);

}
