/*
 * Keeps the last 15 timed laps of a stint and takes the median of the slopes between all pairs of
 * them as the loss per lap.
 */
#include "driving/analyses/strategy/stint_pace.h"

#include "base/statistics.h"

#include <algorithm>

namespace driving {

void StintPace::lap_done(std::optional<float> seconds) {
    constexpr std::size_t most = 15;
    // Laps without a time count too, so that slopes span the true distance: 1.2 s lost from lap 3
    // to lap 6 is 0.4 a lap.
    ++laps_;
    if (!seconds) return;
    if (times_.size() == most) times_.pop_front();
    times_.push_back({laps_, *seconds});
}

float StintPace::loss_per_lap() const {
    constexpr std::size_t least = 5;
    if (times_.size() < least) return 0;
    std::vector<double> losses;
    for (auto later = times_.begin(); later != times_.end(); ++later)
        for (auto earlier = times_.begin(); earlier != later; ++earlier)
            losses.push_back((later->seconds - earlier->seconds)
                             / static_cast<float>(later->number - earlier->number));
    return std::max(static_cast<float>(median(std::move(losses)).value_or(0)), 0.0F);
}

}
