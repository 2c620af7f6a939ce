#pragma once
#include "base/page_event.h"
#include "telemetry/packet_monitor.h"

#include <optional>

namespace driving {

struct ThrottleChange {
    int throttle_level = 1, previous_level = 1;
    telemetry::PacketStatus performance_status = telemetry::PacketStatus::Stable;
    bool coaching_paused = false;
};
constexpr auto description(Of<ThrottleChange>) {
    using C = ThrottleChange;
    return record("ThrottleChange", field<&C::throttle_level>(), field<&C::previous_level>(),
                  field<&C::performance_status>(), field<&C::coaching_paused>());
}
inline constexpr PageEvent<ThrottleChange> coaching_throttle_changed{"coaching-throttle-changed"};

// Frames that come unevenly make for wrong advice: the coach says less at once, and more again step by step
// when they have come evenly for a while.
class CoachingThrottle {
public:
    [[nodiscard]] std::optional<ThrottleChange> step(telemetry::PacketStatus arrival, Instant now);
    // 1 everything is said, 2 nothing of low priority, 4 only what is urgent
    [[nodiscard]] int level() const { return level_; }

private:
    int level_ = 1;
    std::optional<Instant> better_since_;
};

}
