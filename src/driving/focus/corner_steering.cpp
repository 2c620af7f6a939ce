/*
 * Counts how often the wheel is turned back in each corner, keeps the rates of the last 100
 * corners, and sets the latest 20 beside the median of all.
 */
#include "driving/focus/corner_steering.h"

#include "base/statistics.h"

#include <cmath>
#include <numeric>

namespace driving {
namespace {

bool is_cornering(const telemetry::TelemetryData& frame) {
    // A lateral force of exactly 0 counts as not told, and the steering angle decides.
    if (frame.g_lat != 0) return std::fabs(frame.g_lat) > 0.3F;
    return std::fabs(frame.steer_angle) > 30;  // the game tells no forces
}

}

void CornerSteering::observe(const Tick& tick) {
    constexpr double shortest_s = 1;
    constexpr std::size_t most = 100;
    if (is_cornering(tick.frame)) {
        // A clock that has jumped back begins the corner anew.
        if (!corner_ || tick.now < corner_->since) corner_ = Corner{.since = tick.now};
        if (!corner_->wheel.step(tick.now, tick.frame.steer_angle)) return;
        ++corner_->corrections;
        if (tick.frame.speed > 150) ++at_speed_;
        return;
    }
    const auto corner = std::exchange(corner_, std::nullopt);
    if (!corner || tick.in_pits || tick.now - corner->since < shortest_s) return;
    // 6 corrections in 4 s make 1.5 a second.
    rates_.push_back(corner->corrections / (tick.now - corner->since));
    if (rates_.size() > most) rates_.pop_front();
}

std::optional<float> CornerSteering::beside_usual() const {
    constexpr std::ptrdiff_t enough = 30, last = 20;
    if (std::ssize(rates_) < enough) return std::nullopt;
    const double usual = median({rates_.begin(), rates_.end()}).value_or(0);
    if (usual <= 0) return std::nullopt;
    // A mean of 3 over the last 20 and a median of 2 give 1.5.
    return static_cast<float>(std::accumulate(rates_.end() - last, rates_.end(), 0.0) / last / usual);
}

}
