#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace telemetry {

// Of a layout that goes by its circuit's name, and that no table tells apart from the whole one: as long as
// the game says. Otherwise none, since laps and corners are stored by the length in the table.
[[nodiscard]] std::optional<float> length_of_other_layout(const TelemetryData& frame, float told_m);

}
