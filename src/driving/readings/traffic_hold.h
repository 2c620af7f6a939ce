#pragma once
#include "telemetry/frame/telemetry_data.h"

namespace driving {

// Whether a car close ahead holds the driver up, so that the times say little. A car within a metre is no
// other car: some games list the driver's own, or its ghost.
[[nodiscard]] bool is_held_up(const telemetry::TelemetryData& frame, float track_length);

}
