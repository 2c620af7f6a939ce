/*
 * Keeps up to 90 samples and derives the speed of the pedal, and the change of that speed, from
 * each neighbouring pair.
 */
#include "driving/analyses/technique/throttle_history.h"

#include <cmath>

namespace driving {

void ThrottleHistory::add(const Tick& tick) {
    constexpr std::size_t most = 90;
    const telemetry::TelemetryData& frame = tick.frame;
    const float* boost = frame.turbo_pressure.if_told();
    Sample sample{tick.now,           frame.throttle, std::fabs(frame.steer_angle),
                  boost ? *boost : 0, frame.brake,    frame.gear};
    if (!samples_.empty()) {
        const Sample& before = samples_.back();
        const double seconds = sample.time - before.time;
        // A clock that stands still, runs back or jumps by a second or more gives no usable rate,
        // so the history restarts with this sample at rate 0.
        if (seconds > 0 && seconds < 1) {
            sample.rate = (sample.throttle - before.throttle) / seconds;
            sample.change_of_rate = (sample.rate - before.rate) / seconds;
        } else {
            samples_.clear();
        }
    }
    // Moves the samples in memory, so a span from newest() must not be kept beyond the next add().
    if (samples_.size() == most) samples_.erase(samples_.begin());
    samples_.push_back(sample);
}

std::span<const ThrottleHistory::Sample> ThrottleHistory::newest(std::size_t count) const {
    return samples_.size() < count ? std::span<const Sample>() : std::span(samples_).last(count);
}

}
