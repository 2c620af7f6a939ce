#include "driving/laps/energy_rate.h"

#include <utility>

namespace driving {

void EnergyRate::begin_stint() {
    first_.reset();
    told_.reset();
}

// The game tells the energy every few seconds: only then it belongs to the fuel of this moment.
void EnergyRate::step(const telemetry::TelemetryData& frame) {
    constexpr float enough = 5;  // l
    const auto energy = frame.session.ve_fraction;
    const float* litres = frame.fuel.if_told();
    if (frame.is_in_pit_lane || !litres) return begin_stint();
    if (!energy || energy == told_) return;
    const auto before = std::exchange(told_, energy);
    if (!before) return;
    if (!first_ || energy > before) first_ = {*energy, *litres};
    const float burnt = first_->litres - *litres;
    if (burnt >= enough) per_litre_ = (first_->energy - *energy) / burnt;
}

}
