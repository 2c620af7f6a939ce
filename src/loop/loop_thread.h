#pragma once
#include "loop/telemetry_loop.h"

#include <memory>
#include <thread>

namespace loop {

// Ticks every 33 ms until it is asked to stop. After a tick that took too long the next one begins at once,
// and the one after it is back on the grid: none is made up for.
[[nodiscard]] std::jthread start_telemetry_loop(std::unique_ptr<TelemetryLoop> loop);

// The first point of the grid after `now`, and after the `last` one: on Windows a sleep may end too early.
[[nodiscard]] Instant next_tick(Instant last, Instant now);

}
