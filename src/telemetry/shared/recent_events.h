#pragma once
#include "telemetry/frame/session.h"

#include <deque>

namespace telemetry {

// Race events that a reader has found out itself. Each stays in the frames for a while, since nobody can be
// sure to see every frame; whoever uses them knows repeats by their content.
class RecentEvents {
public:
    // Times are ms on the session's clock. A clock that has gone back means that the session began anew.
    void add(std::vector<BroadcastEvent> events, std::int32_t now) {
        constexpr std::size_t most = 50;
        constexpr std::int32_t oldest = 300'000;
        if (!events_.empty() && events_.back().time_ms > now) events_.clear();
        for (BroadcastEvent& event : events) events_.push_back(std::move(event));
        while (!events_.empty() && (events_.size() > most || now - events_.front().time_ms > oldest))
            events_.pop_front();
    }
    [[nodiscard]] const std::deque<BroadcastEvent>& all() const { return events_; }  // oldest first

private:
    std::deque<BroadcastEvent> events_;
};

}
