#pragma once
#include "base/page_event.h"
#include "telemetry/packet_monitor.h"

#include <deque>
#include <optional>

namespace driving {

struct ThrottleChange {
    int throttle_level = 1, previous_level = 1;
    telemetry::PacketStatus performance_status = telemetry::PacketStatus::Stable;
    bool coaching_paused = false;
    bool is_announced = false;  // the driver is told that a pause begins, or that it is over
};
constexpr auto description(Of<ThrottleChange>) {
    using C = ThrottleChange;
    return record("ThrottleChange", field<&C::throttle_level>(), field<&C::previous_level>(),
                  field<&C::performance_status>(), field<&C::coaching_paused>());
}
inline constexpr PageEvent<ThrottleChange> coaching_throttle_changed{"coaching-throttle-changed"};

// Tells a computer that struggles from one that had a hiccup.
class RecentGrades {
public:
    void note(const telemetry::PerformanceSnapshot& arrival);
    [[nodiscard]] bool perf_flags_majority() const;
    [[nodiscard]] bool is_still_bad() const { return perf_flags_majority() && were_bad_.back(); }

private:
    std::deque<bool> were_bad_;
};

// Frames that come unevenly make for wrong advice: the coach says less at once, or nothing, and more again
// step by step when they have come evenly for a while.
class CoachingThrottle {
public:
    [[nodiscard]] std::optional<ThrottleChange> step(telemetry::PacketStatus arrival, bool may_pause,
                                                     Instant now);
    // In place of a step, when the driver does not want to be throttled.
    [[nodiscard]] std::optional<ThrottleChange> release(telemetry::PacketStatus arrival, Instant now);

    // 1 everything is said, 2 nothing of low priority, 4 only what is urgent
    [[nodiscard]] int level() const { return is_paused() ? pause / 2 : level_; }
    [[nodiscard]] bool is_paused() const { return level_ == pause; }

private:
    static constexpr int pause = 8;

    ThrottleChange change_to(int next, telemetry::PacketStatus arrival, Instant now);

    int level_ = 1;
    std::optional<Instant> better_since_, announced_at_;
};

}
