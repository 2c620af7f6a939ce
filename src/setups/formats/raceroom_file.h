#pragma once
#include "setups/formats/sectioned_setup.h"
#include "setups/managed_setup.h"

namespace setups {

// `own_file`: the driver's, or an empty one.
[[nodiscard]] SectionedSetup compose_raceroom_setup(const ManagedSetup& setup, VariantKey variant,
                                                    SectionedSetup own_file);

}
