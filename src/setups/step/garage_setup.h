#pragma once
#include "base/guarded.h"

#include <optional>
#include <string>

namespace setups {

// The newest file of the session under way, as the game's garage lists it. Read from any thread.
struct GarageSetup {
    Snapshot<std::optional<std::string>> name;
};

}
