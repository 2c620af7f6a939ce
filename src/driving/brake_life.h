#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// What is left of the brakes, in per cent
struct BrakeLife {
    telemetry::Wheels pads{}, discs{};
};
// None where the game does not tell it
[[nodiscard]] std::optional<BrakeLife> brake_life(const telemetry::TelemetryData& frame,
                                                  names::GameKind game);

}
