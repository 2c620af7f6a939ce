/*
 * Turns the state of a car into the values of the physics page. What the state does not hold, such
 * as slip and suspension travel, is derived from speed and acceleration; the rest is converted to
 * the units and signs of the page.
 */
#include "physics_page.h"

#include "floats.h"
#include "telemetry/shared/physics_page.h"

#include <algorithm>
#include <cmath>

namespace simulator {

namespace physics = telemetry::physics_page;

// Slip grows in proportion to the acceleration. The brake works on all four wheels, the engine on
// the rear two: -10 m/s² gives -0.04 everywhere, +5 gives 0.02 behind and 0 in front.
Slip slip_of(const CarState& car) {
    constexpr double per_ms2 = 0.004;  // with the tyre far from its limit
    Slip slip;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const bool is_driven = wheel >= 2;
        slip.ratio[wheel] = car.forward < 0 || is_driven ? as_float(car.forward * per_ms2) : 0;
        slip.angle[wheel] = as_float(car.to_right * per_ms2);
    }
    return slip;
}

// m, as in laps that people drove: the air presses the car down, a turn leans on the wheels outside it, and
// the brake on the front ones.
telemetry::Wheels suspension_travel(const CarState& car) {
    constexpr double g = 9.81, at_rest = 0.012, air = 2e-6, by_turn = 0.0045, by_brake = 0.003, kerb = 0.015;
    const double wind = 1 + 0.1 * std::sin(2.4 * car.completed_laps);  // no lap has the peaks of another
    telemetry::Wheels travel{};
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        // Even wheels are on the left, and the first two in front. To the right at 1 g and 50 m/s,
        // with a wind of 1, the left ones have 0.012 + 0.005 + 0.0045 = 0.0215 and the right ones
        // 0.0125. No wheel goes below 0.002.
        const double outside = wheel % 2 == 0 ? car.to_right : -car.to_right,
                     pressed = wheel < 2 ? -car.forward : car.forward;
        travel[wheel] =
            as_float(std::max(at_rest + air * wind * car.speed * car.speed + by_turn * outside / g
                                  + by_brake * pressed / g + (car.on_kerb && wheel == 0 ? kerb : 0),
                              0.002));
    }
    return travel;
}

void set_physics(PublishedBlock& page, const CarState& car, const Physics& of) {
    constexpr double g = 9.81, steering_lock = 240, kmh = 3.6, wheel_radius = 0.33;
    constexpr telemetry::Field<telemetry::Wheels> wheel_speed{104};  // rad/s
    const Slip slip = slip_of(car);
    telemetry::Wheels rotation{}, wheel_slip{};
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        // A wheel at 33 m/s turns at 100 rad/s, and at 96 with a slip of -0.04.
        rotation[wheel] = as_float(car.speed / wheel_radius) * (1 + slip.ratio[wheel]);
        wheel_slip[wheel] = 5 * std::hypot(slip.ratio[wheel], slip.angle[wheel]);  // 1: the limit
    }
    page.set(physics::packet, of.packet);
    // The blip of a downshift comes while the throttle is 0, so the larger of the two is shown.
    page.set(physics::throttle, as_float(std::max(car.throttle, car.blip)));
    page.set(physics::brake, as_float(car.brake));
    page.set(physics::fuel, as_float(car.fuel));
    // The page counts from reverse, so first gear is 2.
    page.set(physics::gear, car.gear + 1);
    page.set(physics::rpm, static_cast<std::int32_t>(car.rpm));
    page.set(physics::steering, as_float(car.wheel_angle / steering_lock));
    page.set(physics::speed, as_float(car.speed * kmh));
    page.set(physics::velocity, floats(car.velocity));
    page.set(physics::acceleration, {as_float(-car.to_right / g), 0, as_float(car.forward / g)});
    page.set(physics::local_velocity, {0, 0, as_float(car.speed)});
    page.set(physics::heading, as_float(-car.direction));
    page.set(physics::wheel_slip, wheel_slip);
    page.set(wheel_speed, rotation);
    page.set(physics::tyre_pressure, floats(car.tyre_pressure));
    page.set(physics::tyre_core_temp, floats(car.tyre_temp));
    page.set(physics::suspension_travel, suspension_travel(car));
    page.set(physics::brake_temp, floats(car.brake_temp));
    page.set(physics::brake_bias, of.brake_bias);
    page.set(physics::damage, {as_float(car.front_damage) * of.lost_part});
    page.set(physics::pit_limiter, car.place != Place::track);
    page.set(physics::air_temp, of.air_temp);
    // An air temperature of 0 means not known yet, and then the road must not show 8.
    page.set(physics::road_temp, of.air_temp > 0 ? of.air_temp + 8 : 0);
}

}
