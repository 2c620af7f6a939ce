#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// How much of the lap is driven, 0 to 1. `pace`: s, of a normal lap.
[[nodiscard]] float lap_fraction(const telemetry::TelemetryData& frame, std::optional<float> pace);

// How far it is from here to the end of the race. One that runs by time ends with the lap on which the time
// is up, and one that also counts laps with whatever comes first.
[[nodiscard]] std::optional<float> laps_to_go(const telemetry::TelemetryData& frame,
                                              std::optional<float> pace);

}
