#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/iracing/block.h"
#include "telemetry/iracing/session_text.h"

namespace telemetry::iracing {

// Everybody's places, times and gaps. `text` may be null; then nobody is known.
[[nodiscard]] SessionOpponents standings(const Row& row, const SessionText* text);

}
