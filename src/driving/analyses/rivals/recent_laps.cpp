#include "driving/analyses/rivals/recent_laps.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace driving {

bool RecentLaps::follow(std::int32_t lap_number, std::optional<std::int32_t> last_lap_ms, bool is_slowed,
                        double now) {
    constexpr double equal_laps_s = 10;  // the new lap took just as long, to the millisecond
    const std::int32_t ms = last_lap_ms.value_or(0), before_ms = std::exchange(shown_ms_, ms);
    const auto number_before = std::exchange(lap_number_, lap_number);
    const bool is_next = number_before && lap_number > *number_before;
    if (is_next) awaited_ = Awaited{before_ms, !was_slowed_ && *number_before > 1, now};
    was_slowed_ = is_slowed || (was_slowed_ && !is_next);
    if (!awaited_ || ms <= 0 || (ms == awaited_->old_ms && now - awaited_->since < equal_laps_s))
        return false;
    const bool counts = std::exchange(awaited_, std::nullopt)->counts;
    return counts && add(static_cast<float>(ms) / 1000);
}

bool RecentLaps::follow(const telemetry::OpponentData& car, bool is_neutralized, double now) {
    return follow(car.lap_number, car.last_lap_time_ms, !car.is_on_track() || is_neutralized, now);
}

bool RecentLaps::add(float seconds) {
    constexpr std::size_t most = 5;
    constexpr float shortest = 8, longest = 600;  // on the smallest oval
    if (!(seconds > shortest && seconds < longest)) return false;
    laps_.push_back(seconds);
    if (laps_.size() > most) laps_.pop_front();
    return true;
}

bool RecentLaps::was_held_up(float lap) const {
    constexpr float longest = 1.04F;  // times the median: a spin costs more
    std::vector<float> sorted(laps_.begin(), laps_.end());
    std::ranges::sort(sorted);
    return lap > longest * sorted[(sorted.size() - 1) / 2];  // a stop makes two of four laps slow
}

std::optional<float> RecentLaps::pace() const {
    if (laps_.size() < 3) return std::nullopt;
    float sum = 0, count = 0;
    for (const float lap : laps_) {
        if (was_held_up(lap)) continue;
        sum += lap;
        ++count;
    }
    return sum / count;
}

}
