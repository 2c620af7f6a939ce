#include "driving/laps/stint_tracker.h"

namespace driving {

void StintTracker::update(std::uint64_t stint_key, std::uint32_t lap,
                          const telemetry::Told<telemetry::Wheels>& wear) {
    constexpr std::size_t most_laps = 50;
    if (key_ != stint_key || lap < last_lap_) {
        if (key_ != stint_key) last_lap_ = 0;
        key_ = stint_key;
        wear_.clear();
    }
    const bool has_driven_one = last_lap_ != 0 && lap > last_lap_;
    last_lap_ = lap;
    const telemetry::Wheels* told = wear.if_told();
    if (!has_driven_one || !told) return;
    if (wear_.size() == most_laps) wear_.pop_front();
    wear_.push_back(*told);
}

float StintTracker::pair_asymmetry(std::size_t wheel, std::size_t other) const {
    if (wear_.size() <= 3) return 0;
    const auto worn = [&](std::size_t i) { return wear_.back()[i] - wear_.front()[i]; };
    return worn(wheel) >= 0 && worn(other) >= 0 ? worn(wheel) - worn(other) : 0;
}

}
