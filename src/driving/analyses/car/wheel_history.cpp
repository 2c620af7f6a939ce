/*
 * Gathers wheel readings into an open sum and closes it into a stored mean whenever the cooldown
 * is due.
 */
#include "driving/analyses/car/wheel_history.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using telemetry::Wheels;

void WheelHistory::Sum::add(const Wheels& wheels) {
    for (std::size_t i = 0; i < wheels.size(); ++i) {
        if (!is_reading(wheels[i])) continue;
        sums[i] += wheels[i];
        ++counts[i];
    }
}

Wheels WheelHistory::Sum::mean() const {
    // Each wheel has its own count, so a wheel without a reading does not pull down the others.
    Wheels means{};
    for (std::size_t i = 0; i < means.size(); ++i) means[i] = counts[i] > 0 ? sums[i] / counts[i] : 0;
    return means;
}

bool WheelHistory::add(const Wheels& wheels, double now) {
    constexpr std::size_t most = 60;  // the longest laps
    open_.add(wheels);
    if (!sample_.start_if_due(now)) return false;
    // The exchange also empties open_ for the next interval.
    samples_.push_back(std::exchange(open_, {}).mean());
    if (samples_.size() > most) samples_.pop_front();
    return true;
}

Wheels WheelHistory::mean(std::size_t count, std::size_t before_newest) const {
    Sum sum;
    for (std::size_t i = before_newest; i < before_newest + count; ++i) sum.add(samples_.at(size() - 1 - i));
    return sum.mean();
}

// Needs at least one sample. For 30 s it goes three back, or to the oldest.
const Wheels& WheelHistory::ago(double seconds) const {
    const auto samples = static_cast<std::size_t>(std::lround(seconds / sample_.seconds));
    return samples_.at(size() - 1 - std::min(samples, size() - 1));
}

}
