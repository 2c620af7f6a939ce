#pragma once
#include "base/clock.h"

#include <optional>
#include <thread>
#include <utility>

namespace telemetry {

// A block outlives its game. What moves within this time is alive.
inline constexpr std::chrono::milliseconds alive_check{200};

// The same value now and a moment later: whoever publishes it has changed it, or is gone.
template <class Take>
auto taken_twice(Take take) {
    auto first = take();
    std::this_thread::sleep_for(alive_check);
    return std::pair(std::move(first), take());
}

// Tells a pause between two frames from a game that has stopped publishing.
class StaleTimer {
public:
    // True once nothing has changed for the limit.
    bool check(bool changed, Instant now, std::chrono::seconds limit) {
        if (changed) {
            since_.reset();
            return false;
        }
        if (!since_) since_ = now;
        return now - *since_ >= limit;
    }

private:
    std::optional<Instant> since_;
};

}
