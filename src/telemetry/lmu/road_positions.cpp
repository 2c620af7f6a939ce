/*
 * Carries each car's distance on from the last standings, with the time and speed of the motion
 * block. A step works out the metres from the car's previous state and only then stores the new
 * ones, so the scenes must come in their order. The lap is stepped from the same metres, so that
 * both turn together.
 */
#include "telemetry/lmu/road_positions.h"

#include "telemetry/lmu/conversions.h"

#include <algorithm>

namespace telemetry::lmu {

double RoadPositions::metres(const Scene& scene, const Fields& standing, const Car& before) {
    constexpr double longest_silence = 0.5;  // s, between two standings
    const double told = standing[scoring::lap_distance], lap_length = scene.session[scoring::lap_length];
    const auto motion = scene.motion_of(standing[scoring::id]);
    // Without motion, or with a distance outside the lap, the game's own figure passes unchanged.
    // The negated test catches NaN as well.
    if (!motion || !(told >= 0) || told > lap_length) return told;
    const double since =
        std::clamp((*motion)[motion::time] - scene.session[scoring::now], 0.0, longest_silence);
    // The mean of both speeds, in m/s: 180 and 216 km/h give 55 m/s, which adds 11 m after 0.2 s.
    const double speed = (kmh(standing[scoring::velocity]) + kmh((*motion)[motion::velocity])) / 2 / 3.6;
    const double now = told + speed * since;
    // Who brakes has not come quite so far after all; only the game itself may say that a car goes back.
    const bool new_lap = before.told - told > lap_length / 2;
    // On a lap of 5000 m, a car already carried to 5010 m keeps at least 10 m once the game tells
    // the new lap.
    const double least = before.metres - (new_lap ? lap_length : 0);
    return new_lap || told >= before.told ? std::max(now, least) : now;
}

void RoadPositions::step(const Scene& scene) {
    const bool before_green = scene.is_race() && scene.phase < green_flag;
    const double lap_length = scene.session[scoring::lap_length];
    for (std::size_t i = 0; i < scene.cars(); ++i) {
        const Fields standing = scene.standing_of(i);
        Car& car = cars_[standing[scoring::id]];
        car.metres = metres(scene, standing, car);
        car.told = standing[scoring::lap_distance];
        // Such a car shows 10 m on the next lap, while car.metres stays at 5010 for the comparison
        // in the next step.
        const bool is_ahead = car.told <= lap_length && car.metres >= lap_length;  // of the news
        car.place.metres = car.metres - (is_ahead ? lap_length : 0);
        const float fraction = lap_fraction(car.place.metres, lap_length).value_or(0);
        car.place.lap = car.lap.step(scene.laps_done(standing), fraction, before_green);
    }
}

RoadPositions::Place RoadPositions::of(std::int32_t id) const {
    const auto found = cars_.find(id);
    return found == cars_.end() ? Place() : found->second.place;
}

}
