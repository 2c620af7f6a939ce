#pragma once
#include "telemetry/iracing/race_order.h"

namespace telemetry::iracing {

// How fast everybody drives. The game tells it of the driver alone.
class CarSpeeds {
public:
    void step(const Cars& cars, float track_length, double now);  // m, s

    [[nodiscard]] std::optional<float> kmh(std::size_t car) const { return speeds_[car]; }

private:
    PerCar<float> lap_fractions_{};
    std::optional<double> measured_at_;
    PerCar<std::optional<float>> speeds_{};
};

}
