#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/iracing/race_order.h"
#include "telemetry/iracing/session_text.h"
#include "telemetry/shared/gap_tracker.h"

namespace telemetry::iracing {

// When everybody came past the same places. The game measures gaps only at the line.
void follow_cars(const Row& row, GapTracker& passings);

// Everybody's places, times and gaps. `text` may be null; then nobody is known. `order` and `passings`: of
// this session.
[[nodiscard]] SessionOpponents standings(const Row& row, const SessionText* text, RaceOrder& order,
                                         const GapTracker& passings);

}
