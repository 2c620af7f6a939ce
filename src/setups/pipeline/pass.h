#pragma once
#include "setups/pipeline/decision.h"

#include <span>

namespace setups {

// What the stored findings do to a setup: filters, vote, and the winners applied. It touches neither the
// database nor a file, so nothing counts as applied before the file stands.
[[nodiscard]] Decision decide(std::span<const Row> rows, ManagedSetup setup, const PassContext& context);

}
