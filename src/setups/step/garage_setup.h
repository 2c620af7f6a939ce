#pragma once
#include "base/guarded.h"
#include "setups/seat.h"

#include <optional>
#include <string>

namespace setups {

// What the driver finds in the game's garage. Read from any thread.
struct GarageSetup {
    Snapshot<std::optional<std::string>> name;          // the newest file of the session under way
    Snapshot<std::optional<Seat>> has_no_baseline_for;  // the last car without a file, until another gets one
};

}
