#pragma once
#include "base/profiler.h"

#include <atomic>
#include <cstdint>
#include <thread>

namespace loop {

// Looks at the loop from outside every three seconds. One that stands still is logged at each look, and
// reported once with the stage it hangs in; nobody stops it or starts it again.
class Watchdog {
public:
    Watchdog(const Profiler& profiler, const std::atomic<std::uint64_t>& heartbeat,
             const std::atomic<bool>& hot_lap)
        : profiler_(profiler), heartbeat_(heartbeat), hot_lap_(hot_lap) {}
    void look();

private:
    void report(std::uint64_t frozen_s) const;

    const Profiler& profiler_;
    const std::atomic<std::uint64_t>& heartbeat_;
    const std::atomic<bool>& hot_lap_;
    std::uint64_t last_heartbeat_ = 0, last_ticks_ = 0;
    std::uint32_t stalled_looks_ = 0;
};

[[nodiscard]] std::jthread start_watchdog(Watchdog watchdog);

}
