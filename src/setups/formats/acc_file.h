#pragma once
#include "base/result.h"
#include "setups/formats/acc_setup.h"
#include "setups/managed_setup.h"

namespace setups {

[[nodiscard]] Result<AccSetup> acc_setup_from_json(std::string_view text);
[[nodiscard]] std::string acc_setup_to_json(const AccSetup& setup);

// What we do not manage is that of the driver's own file, if there is one.
[[nodiscard]] AccSetup compose_acc_setup(const ManagedSetup& setup, VariantKey variant,
                                         const std::optional<AccSetup>& own_file,
                                         const std::optional<AccStintContext>& stints);

}
