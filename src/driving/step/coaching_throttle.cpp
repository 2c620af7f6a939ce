/*
 * Turns the status of arriving telemetry into a throttle on coaching that tightens at once and
 * loosens in halves. RecentGrades keeps a short window of good and bad arrivals and judges the
 * majority, while CoachingThrottle holds the level and its timers. Step and release both go
 * through change_to, which alone sets the level, logs the change and decides whether it is
 * announced.
 */
#include "driving/step/coaching_throttle.h"

#include "base/log.h"
#include "base/row_for.h"

#include <algorithm>
#include <array>

namespace driving {

using telemetry::PacketStatus;

void RecentGrades::note(const telemetry::PerformanceSnapshot& arrival) {
    constexpr std::size_t window = 10;
    // Written as a negation so that NaN is skipped along with zero and negative scores; none of
    // them enters the window.
    if (!(arrival.stability_score > 0)) return;
    were_bad_.push_back(arrival.status >= PacketStatus::Unstable);
    if (were_bad_.size() > window) were_bad_.pop_front();
}

bool RecentGrades::perf_flags_majority() const {
    // At least five grades are needed, and a tie is no majority: 3 bad of 5 suffice, 5 of 10 do
    // not.
    return were_bad_.size() > 4 && std::ranges::count(were_bad_, true) * 2 > std::ssize(were_bad_);
}

std::optional<ThrottleChange> CoachingThrottle::step(PacketStatus arrival, bool may_pause, Instant now) {
    constexpr double patience_s = 10;
    constexpr std::array<int, 4> levels{1, 2, 4, pause};
    // Without leave to pause, the cap is 8 / 2 = 4. If leave is withdrawn during a pause, the
    // level therefore falls after the usual patience, not at once.
    const int wanted = std::min(row_for(levels, arrival), may_pause ? pause : pause / 2);
    if (wanted > level_) return change_to(wanted, arrival, now);
    // Any level below the present one keeps the wait running. Each halving starts a new one, so 8
    // to 4 to 2 to 1 takes at least 30 s.
    if (wanted == level_)
        better_since_.reset();
    else if (!better_since_)
        better_since_ = now;
    else if (seconds_between(*better_since_, now) >= patience_s)
        return change_to(level_ / 2, arrival, now);
    return std::nullopt;
}

std::optional<ThrottleChange> CoachingThrottle::release(PacketStatus arrival, Instant now) {
    return level_ == 1 ? std::nullopt : std::optional(change_to(1, arrival, now));
}

ThrottleChange CoachingThrottle::change_to(int next, PacketStatus arrival, Instant now) {
    constexpr double between_announcements_s = 60;
    // Read before level_ changes. A move between 4 and 8 shows 4 on both sides, so the direction
    // is taken from level_ itself.
    const int before = level();
    const bool was_paused = is_paused(), escalates = next > level_;
    level_ = next;
    better_since_.reset();
    if (escalates)
        log_info("[PERFORMANCE] Coaching throttle escalated: {} -> {} (paused: {}, status: {})", before,
                 level(), is_paused(), name_of(arrival));
    else
        log_info("[PERFORMANCE] Coaching throttle stepped down: {} -> {} (was_paused: {}, status: {})",
                 before, level(), was_paused, name_of(arrival));

    // Only spoken changes restart the minute: a pause announced at 100 s may end silently at 130
    // s, and a new one at 165 s is announced.
    const bool is_announced =
        was_paused != is_paused()
        && (!announced_at_ || seconds_between(*announced_at_, now) >= between_announcements_s);
    if (is_announced) announced_at_ = now;
    return {.throttle_level = level(),
            .previous_level = before,
            .performance_status = arrival,
            .coaching_paused = is_paused(),
            .is_announced = is_announced};
}

}
