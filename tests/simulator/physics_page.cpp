#include "physics_page.h"

#include "floats.h"
#include "telemetry/shared/physics_page.h"

namespace simulator {

namespace physics = telemetry::physics_page;

void publish_physics(PublishedBlock& page, const CarState& car, std::int32_t packet, float brake_bias,
                     float air_temp) {
    constexpr double g = 9.81, steering_lock = 240, kmh = 3.6;
    page.set(physics::packet, packet);
    page.set(physics::throttle, as_float(car.throttle));
    page.set(physics::brake, as_float(car.brake));
    page.set(physics::fuel, as_float(car.fuel));
    page.set(physics::gear, car.gear + 1);
    page.set(physics::rpm, static_cast<std::int32_t>(car.rpm));
    page.set(physics::steering, as_float(car.wheel_angle / steering_lock));
    page.set(physics::speed, as_float(car.speed * kmh));
    page.set(physics::velocity, floats(car.velocity));
    page.set(physics::acceleration, {as_float(-car.to_right / g), 0, as_float(car.forward / g)});
    page.set(physics::local_velocity, {0, 0, as_float(car.speed)});
    page.set(physics::heading, as_float(-car.direction));
    page.set(physics::tyre_pressure, floats(car.tyre_pressure));
    page.set(physics::tyre_core_temp, floats(car.tyre_temp));
    for (const auto& layer : {physics::tyre_surface_temp, physics::tyre_temp_inner, physics::tyre_temp_middle,
                              physics::tyre_temp_outer})
        page.set(layer, floats(car.tyre_temp));
    page.set(physics::tyre_wear, all_wheels(as_float(car.tyre_wear)));
    page.set(physics::suspension_travel, all_wheels(0.04F));
    page.set(physics::ride_height, {0.055F, 0.07F});
    page.set(physics::brake_temp, floats(car.brake_temp));
    page.set(physics::brake_bias, brake_bias);
    page.set(physics::pad_life, all_wheels(29));
    page.set(physics::disc_life, all_wheels(32));
    page.set(physics::pit_limiter, car.place != Place::track);
    page.set(physics::air_temp, air_temp);
    page.set(physics::road_temp, air_temp > 0 ? air_temp + 8 : 0);
    page.set(physics::water_temp, 88);
    page.set(physics::engine_runs, car.place != Place::box);
    page.publish();
}

}
