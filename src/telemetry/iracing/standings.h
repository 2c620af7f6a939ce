#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/iracing/race_order.h"
#include "telemetry/iracing/session_text.h"

namespace telemetry::iracing {

// Everybody's places, times and gaps. `text` may be null; then nobody is known. `order`: of this session.
[[nodiscard]] SessionOpponents standings(const Row& row, const SessionText* text, RaceOrder& order);

}
