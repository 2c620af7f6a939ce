#include "driving/laps/stint_tracker.h"

#include <cmath>

namespace driving {

void StintTracker::update(std::uint64_t stint_key, std::uint32_t lap, const telemetry::TelemetryData& frame,
                          double time) {
    constexpr std::size_t most_samples = 50;
    if (key_ != stint_key || lap < last_lap_) {
        if (key_ != stint_key) last_lap_ = 0;
        key_ = stint_key;
        samples_.clear();
    }
    if (lap > last_lap_) {
        if (last_lap_ != 0) {
            if (samples_.size() == most_samples) samples_.pop_front();
            samples_.push_back({frame.tyre_wear, time});
        }
    }
    last_lap_ = lap;
}

float StintTracker::pair_asymmetry(std::size_t wheel, std::size_t other) const {
    if (samples_.size() <= 3) return 0;
    const auto worn = [&](std::size_t i) {
        return samples_.back().tyre_wear[i] - samples_.front().tyre_wear[i];
    };
    const float difference = worn(wheel) - worn(other);
    return worn(wheel) >= 0 && worn(other) >= 0 && std::isfinite(difference) ? difference : 0;
}

}
