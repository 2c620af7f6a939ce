#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry {

// What the driver has to do for it: serve it, or nothing, since it costs him time at the flag, his best lap,
// or the race.
enum class Penalty : std::uint8_t { none, to_serve, added_time, best_lap, disqualification };

// Each game has codes of its own.
[[nodiscard]] Penalty penalty_of(const TelemetryData& frame, names::GameKind game);

}
