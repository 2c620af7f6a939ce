#include "loop/loop_thread.h"

#include "base/log.h"
#include "base/threads.h"

#include <algorithm>

namespace loop {

Instant next_tick(Instant last, Instant now) {
    constexpr std::chrono::milliseconds period{33};
    return last + (std::max(now - last, Instant::duration::zero()) / period + 1) * period;
}

std::jthread start_telemetry_loop(std::unique_ptr<TelemetryLoop> loop) {
    return start_thread("telemetry-loop",
                        [loop = std::shared_ptr(std::move(loop))](const std::stop_token& stop) {
                            Instant due = std::chrono::steady_clock::now();
                            KnownFailures known;
                            while (!stop.stop_requested()) {
                                due = next_tick(due, std::chrono::steady_clock::now());
                                contain(
                                    "telemetry loop", [&] { loop->tick(); }, &known);
                                std::this_thread::sleep_until(due);
                            }
                            log_info("[TELEMETRY] Shutdown requested - exiting telemetry loop");
                        });
}

}
