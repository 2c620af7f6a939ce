#pragma once
#include "names/corner.h"
#include "telemetry/frame/telemetry_data.h"

#include <span>
#include <vector>

namespace driving {

// A recorded lap from the beginning of the track on: the place on the lap may turn some frames behind the
// line, or before it.
[[nodiscard]] std::span<const telemetry::TelemetryData> in_one_turn(
    std::span<const telemetry::TelemetryData> lap);

// The corners of a lap, from its recorded frames: wherever the car turned and slowed down, or turned hard for
// a while.
[[nodiscard]] std::vector<names::CornerDefinition> detect_corners(
    std::span<const telemetry::TelemetryData> lap);

// Which way a corner bends, from how the driver steered through it. None: the lap does not show it.
[[nodiscard]] std::optional<names::CornerDirection> steered_direction(
    std::span<const telemetry::TelemetryData> lap, const names::CornerDefinition& corner);

}
