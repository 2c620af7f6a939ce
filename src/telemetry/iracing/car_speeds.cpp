#include "telemetry/iracing/car_speeds.h"

#include "telemetry/shared/units.h"

#include <cmath>

namespace telemetry::iracing {

void CarSpeeds::step(const Cars& cars, float track_length, double now) {
    constexpr double at_least = 0.5, at_most = 3;  // s
    constexpr float fastest = 500;                 // km/h: beyond, it was carried off
    const double passed = measured_at_ ? now - *measured_at_ : INFINITY;
    if (passed >= 0 && passed < at_least) return;
    for (std::size_t car = 0; car < most_cars; ++car) {
        const float before = std::exchange(lap_fractions_[car], cars.lap_fraction[car]);
        const float driven = std::remainder(lap_fractions_[car] - before, 1.0F) * track_length;
        const float speed = std::fabs(driven / static_cast<float>(passed)) * kmh_of_ms;
        const bool is_measured = passed > 0 && passed <= at_most && before >= 0 && lap_fractions_[car] >= 0;
        speeds_[car] = is_measured && speed < fastest ? std::optional(speed) : std::nullopt;
    }
    measured_at_ = now;
}

}
