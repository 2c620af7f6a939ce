/*
 * Samples the angle at most about ten times a second and compares it with the least and the most
 * of the last 0.3 s. A turn beyond the threshold sets a way, and a change from one way to the
 * other is reported.
 */
#include "driving/readings/steering_reversals.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

bool SteeringReversals::step(double now, float angle) {
    constexpr double interval_s = 0.1, window_s = 0.3;
    const float least_turn = 0.3F * amplitude_;
    if (!std::isfinite(angle)) return false;
    // After a clock has run back, the old `next_at_` would block samples until it was reached
    // again.
    if (!lately_.empty() && now < lately_.back().at) reset();
    if (now < next_at_) return false;
    // Keeps an even beat: due at 1.0 but seen at 1.03, the next is due at 1.1. If a whole interval
    // was missed, it counts from now.
    next_at_ = now < next_at_ + interval_s ? next_at_ + interval_s : now + interval_s;

    std::erase_if(lately_, [&](const Sample& sample) { return now - sample.at > window_s; });
    lately_.push_back({now, angle});
    const auto [least, most] = std::ranges::minmax(lately_, {}, &Sample::angle);
    // `way_` outlasts a still wheel, so right, hold, left is a reversal, too.
    if (angle - least.angle <= least_turn && most.angle - angle <= least_turn) return false;
    const Way way = angle - least.angle > least_turn ? Way::right : Way::left;
    const Way before = std::exchange(way_, way);
    if (before == Way::none || before == way || now - reversed_at_ < interval_s) return false;
    reversed_at_ = now;
    return true;
}

void SteeringReversals::reset() {
    lately_.clear();
    next_at_ = reversed_at_ = never;
    way_ = Way::none;
}

}
