#pragma once
#include "base/guarded.h"
#include "setups/seat.h"

#include <filesystem>
#include <optional>

namespace setups {

// What the driver finds in the game's garage. Read from any thread.
struct GarageSetup {
    Snapshot<std::filesystem::path> file;               // the newest of the session under way; empty: none
    Snapshot<std::filesystem::path> loaded;             // before a restart, which leaves it in the car
    Snapshot<std::optional<Seat>> has_no_baseline_for;  // the last car without a file, until another gets one
};

class Exporter;
// Until he drives on it.
[[nodiscard]] bool has_file_to_load(const GarageSetup& in_garage, const Exporter& exporter);

}
