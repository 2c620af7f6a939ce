#include "telemetry/shared/physics_page.h"

#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry {

void physics_page::fill(TelemetryData& frame, const Page& physics) {
    frame.speed = physics[speed];
    frame.gear = within_32_bits(std::int64_t{physics[gear]} - 1);
    frame.throttle = physics[throttle];
    frame.brake = physics[brake];
    frame.rpms = static_cast<float>(physics[rpm]);
    frame.steer_angle = physics[steering] * steering_lock;
    frame.speed_limiter = physics[pit_limiter];
    frame.shifts_itself = physics[automatic_gears];
    frame.local_velocity = physics[local_velocity];
    frame.turbo_pressure = physics[turbo_boost];

    Wheels pressure = physics[tyre_pressure];
    for (float& psi : pressure) psi = std::clamp(psi, 0.0F, 50.0F);
    frame.tyre_pressure = pressure;
    frame.wheel_slip = physics[wheel_slip];
    frame.suspension_travel = times(physics[suspension_travel], mm_of_m);
    frame.brake_temp = physics[brake_temp];
    frame.brake_bias = physics[brake_bias] * 100;
}

void physics_page::fill_newer_fields(TelemetryData& frame, const Page& physics) {
    frame.clutch = physics[clutch];
    frame.water_temp = physics[water_temp];
    frame.kerb_vibration = physics[kerb_vibration];
    frame.kerb_vibration_published = true;
    frame.slip_ratio = physics[slip_ratio];
    frame.slip_angle = physics[slip_angle];
    frame.brake_compound_front = physics[front_pad_compound];
    frame.brake_compound_rear = physics[rear_pad_compound];
}

void physics_page::fill_chassis(TelemetryData& frame, const Page& physics) {
    frame.ride_height = times(physics[ride_height], mm_of_m);
    frame.tyre_dirty_level = physics[tyre_dirt];
    frame.performance_meter = physics[performance_meter];
    frame.kers_current_kj = physics[kinetic_energy];
    frame.is_off_track = physics[wheels_off_track] >= 2;
    frame.drs_available = physics[drs_available];
    frame.drs_active = physics[drs_open];
    frame.ers_store_energy = physics[hybrid_charge];
    frame.ers_deploy_mode = static_cast<std::uint8_t>(std::clamp(physics[hybrid_mode], 0, 255));
    frame.p2p_active = physics[push_to_pass_active];
    frame.p2p_activations_remaining = when_positive(physics[push_to_pass_left]);
}

float physics_page::heading_of(const Vec3& velocity, float standing) {
    const auto [x, up, z] = velocity;
    return x * x + z * z > 2 ? std::atan2(-x, z) : standing;
}

}
