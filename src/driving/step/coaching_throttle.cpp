#include "driving/step/coaching_throttle.h"

#include "base/log.h"

#include <utility>

namespace driving {

std::optional<ThrottleChange> CoachingThrottle::step(telemetry::PacketStatus arrival, Instant now) {
    using telemetry::PacketStatus;
    constexpr double patience_s = 10;
    const int wanted = arrival == PacketStatus::Stable ? 1 : arrival == PacketStatus::MinorDrops ? 2 : 4;
    if (wanted >= level_) {
        better_since_.reset();
        if (wanted == level_) return std::nullopt;
    } else {
        if (!better_since_) better_since_ = now;
        if (seconds_between(*better_since_, now) < patience_s) return std::nullopt;
        better_since_.reset();
    }
    const int before = std::exchange(level_, wanted > level_ ? wanted : level_ / 2);
    log_info("[PERFORMANCE] Coaching throttle {}: {} -> {} (status: {})",
             level_ > before ? "escalated" : "stepped down", before, level_, name_of(arrival));
    return ThrottleChange{.throttle_level = level_, .previous_level = before, .performance_status = arrival};
}

}
