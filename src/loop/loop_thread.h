#pragma once
#include "loop/telemetry_loop.h"

#include <memory>
#include <thread>

namespace loop {

// Ticks every 33 ms until it is asked to stop. A tick that comes late is not made up for: the next one is
// back on the grid.
[[nodiscard]] std::jthread start_telemetry_loop(std::unique_ptr<TelemetryLoop> loop);

// The first point of the grid after `now`.
[[nodiscard]] Instant next_tick(Instant first, Instant now);

}
