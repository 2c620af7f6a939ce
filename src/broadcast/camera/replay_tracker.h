#pragma once
#include "base/clock.h"

#include <cstdint>
#include <optional>

namespace broadcast {

// A replay that was asked for, and that the game has yet to start.
struct PendingReplay {
    std::uint64_t request_number = 0;
    Instant requested_at = {};
    float start_ms = 0, end_ms = 0;  // session time
    // The event that it is to show, as the request named it
    std::optional<std::int32_t> event_time_ms;
    std::int32_t car_index = -1;

    // After that the game has dropped the request, as it does without a word.
    [[nodiscard]] bool is_fresh(Instant now) const {
        return now - requested_at < std::chrono::milliseconds(1500);
    }
};

// The last request, for whoever wants to know what a starting replay is about. Shared as a Guarded.
class ReplayTracker {
public:
    // Answers the number that it gives the request.
    std::uint64_t record_pending_replay(PendingReplay replay);
    void cancel_pending_replay(std::uint64_t request_number);
    [[nodiscard]] bool pending_replay_is_fresh(Instant now) const {
        return pending_ && pending_->is_fresh(now);
    }
    [[nodiscard]] std::optional<PendingReplay> take_pending_replay();

private:
    std::optional<PendingReplay> pending_;
    std::uint64_t requests_ = 0;
};

}
