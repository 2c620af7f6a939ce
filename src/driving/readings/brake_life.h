#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// What is left of the brakes, in per cent. None where the game does not tell it: some wear only the pads.
struct BrakeLife {
    std::optional<telemetry::Wheels> pads, discs;
};
[[nodiscard]] BrakeLife brake_life(const telemetry::TelemetryData& frame, names::GameKind game);

}
