#include "driving/analyses/steering/steering_response.h"

#include "driving/driving_snapshot.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

constexpr std::size_t window = 61,
                      lags = std::tuple_size_v<decltype(SteeringResponseFigures::readings_by_lag)>;
constexpr double frame_ms = 33;

}

void SteeringResponse::observe(const Tick& tick) {
    if (!std::isfinite(tick.frame.steer_angle) || !std::isfinite(tick.frame.g_lat)) return;
    if (samples_.size() == window) samples_.erase(samples_.begin());
    samples_.push_back({tick.frame.steer_angle, tick.frame.g_lat});
    const auto turning =
        std::ranges::count_if(samples_, [](const Sample& sample) { return std::fabs(sample.g_lat) >= 0.3F; });
    if (samples_.size() < window || static_cast<double>(turning) < 0.4 * window) return;

    const auto peak = find_peak();
    if (!peak || peak->delay_ms < 25) return;
    figures_.delay_ms = peak->delay_ms;
    if (std::exchange(lag_, peak->lag) == peak->lag) return;
    ++figures_.readings_by_lag[peak->lag];
    const auto readings = static_cast<float>(++figures_.readings);
    figures_.mean_delay_ms += (peak->delay_ms - figures_.mean_delay_ms) / readings;
    figures_.mean_correlation += (peak->correlation - figures_.mean_correlation) / readings;
}

// Pearson's, of the wheel with the force so many frames later
double SteeringResponse::correlation(std::size_t lag) const {
    const std::size_t pairs = samples_.size() - lag;
    double x = 0, y = 0, xx = 0, yy = 0, xy = 0;
    for (std::size_t i = 0; i < pairs; ++i) {
        const double wheel = samples_[i].wheel, force = samples_[i + lag].g_lat;
        x += wheel;
        y += force;
        xx += wheel * wheel;
        yy += force * force;
        xy += wheel * force;
    }
    const auto n = static_cast<double>(pairs);
    const double of_x = xx - x * x / n, of_y = yy - y * y / n;
    return of_x > 1e-9 && of_y > 1e-9 ? (xy - x * y / n) / std::sqrt(of_x * of_y) : 0;
}

std::optional<SteeringResponse::Peak> SteeringResponse::find_peak() const {
    // The games do not agree on the sign of the force in a right-hander.
    double together = 0;
    for (const Sample& sample : samples_) together += static_cast<double>(sample.wheel) * sample.g_lat;
    std::array<double, lags> likeness{};
    for (std::size_t lag = 0; lag < lags; ++lag) likeness[lag] = correlation(lag) * (together < 0 ? -1 : 1);

    const auto best = std::ranges::max_element(likeness);
    const auto lag = static_cast<std::size_t>(best - likeness.begin());
    if (!(*best >= 0.4) || lag == 0 || lag == lags - 1 || *best - std::ranges::min(likeness) < 0.05)
        return std::nullopt;
    // Between the frames, at the top of a parabola through the three
    const double before = likeness[lag - 1], behind = likeness[lag + 1], bend = before + behind - 2 * *best;
    const double between = bend < 0 ? std::clamp((before - behind) / 2 / bend, -0.5, 0.5) : 0;
    return Peak{lag, static_cast<float>(*best),
                static_cast<float>((static_cast<double>(lag) + between) * frame_ms)};
}

void SteeringResponse::publish(const Tick&, DrivingSnapshot& snapshot) const {
    snapshot.steering_response = figures_;
}

}
