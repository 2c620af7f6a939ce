/*
 * Builds the frame of one car from a scene's session, standing and motion blocks. car_frame() sets
 * the fields that identify track and car, then hands the frame to fill functions that each write
 * one group of fields. fill_condition() has to come after fill_tyres() and fill_damage(), because
 * it uses the live values only where those two left a gap. Per-wheel numbers pass through
 * each_wheel(), which applies a rule to each wheel's row and narrows the result with number().
 */
#include "telemetry/lmu/frame.h"

#include "telemetry/lmu/conversions.h"
#include "telemetry/shared/brake_life.h"
#include "telemetry/shared/penalties.h"
#include "telemetry/shared/tread.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace telemetry::lmu {
namespace {

using motion::wheel::surface_temp;

// A double that is finite may be too much for a float.
float number(double value) { return only_finite(static_cast<float>(value)); }

// What one field or rule gives for each wheel
template <class Rule>
Wheels each_wheel(const Fields& car, Rule rule) {
    Wheels values{};
    for (std::size_t wheel = 0; wheel < values.size(); ++wheel)
        values[wheel] = number(rule(car.row(motion::wheels, wheel)));
    return values;
}
// The factor is applied in double, before the result is narrowed to float.
Wheels each_wheel(const Fields& car, Field<double> field, double unit = 1) {
    return each_wheel(car, [&](const Fields& wheel) { return wheel[field] * unit; });
}

void fill_lap(TelemetryData& frame, const Scene& scene, const RoadPositions& road) {
    const Fields &standing = scene.standing, &car = scene.motion;
    // The distance comes from the road positions, looked up by the car's id, and not from the
    // standing's own lap distance.
    const double metres = road.of(standing[scoring::id]).metres;
    frame.timestamp = car[motion::time];
    // The game counts laps done, a frame the lap being driven: 0 done is lap 1.
    frame.lap_number = scene.laps_done(standing) + 1;
    frame.sector_index = sector_index(standing[scoring::sector]);
    frame.current_lap_time_ms = scene.lap_time(standing);
    frame.last_lap_time_ms = lap_milliseconds(standing[scoring::last_lap]);
    frame.is_valid_lap = standing[scoring::counting] == 2;
    frame.distance = number(metres);
    frame.normalized_position = lap_fraction(metres, scene.session[scoring::lap_length]);
    frame.is_in_pit = frame.signs.is_at_car = is_in_box(standing);
    // The box counts as lane even where the game's lane flag is not set, as it may be for a car in
    // the garage.
    frame.is_in_pit_lane = frame.is_in_pit || standing[scoring::in_pits] == 1;
    // Clamped before it is narrowed, since 256 would otherwise turn into 0 penalties.
    if (scene.has_player)
        frame.penalty_type = static_cast<std::uint8_t>(std::clamp<int>(standing[scoring::penalties], 0, 255));
    frame.penalties_add_up = true;
    // 0 is still_racing, which also stands in for a negative status and for a scene in which
    // finishes do not count.
    const int status = scene.finishes_count ? std::max<int>(standing[scoring::finish], 0) : 0;
    tell_outcome(frame, static_cast<std::uint8_t>(status), disqualified);
    tell_penalty(frame);
    // Reads the outcome, so it has to stay behind tell_outcome().
    frame.signs.has_finished = frame.outcome == Outcome::finished;
    frame.scheduled_stops = car[motion::scheduled_stops];
}

void fill_controls(TelemetryData& frame, const Fields& car) {
    constexpr float usual_lock = 225;  // degrees to either side
    const float range = car[motion::steering_range];
    frame.throttle = std::clamp(number(car[motion::throttle]), 0.0F, 1.0F);
    frame.brake = std::clamp(number(car[motion::brake]), 0.0F, 1.0F);
    // Clutch and steering are taken as applied to the car, while throttle and brake above are the
    // driver's own pedals.
    frame.clutch = number(car[motion::applied_clutch]);
    // The range runs from lock to lock, so half of it lies to either side: 0.5 of a 900 degree
    // range is 225 degrees. Without a range, 0.5 gives 112.5.
    frame.steer_angle = number(car[motion::applied_steering]) * (range > 0 ? range / 2 : usual_lock);
    frame.gear = car[motion::gear];
    frame.speed_limiter = car[motion::pit_limiter] != 0;
}

void fill_movement(TelemetryData& frame, const Scene& scene) {
    constexpr double g = 9.81, widest_line = 10;
    const Fields &standing = scene.standing, &car = scene.motion;
    const Vector acceleration = car[motion::acceleration];
    const Rotation orientation = car[motion::orientation];
    frame.speed = kmh(car[motion::velocity]);
    frame.local_velocity = floats(car[motion::velocity]);
    frame.local_acceleration = floats(acceleration);
    frame.g_lat = number(acceleration[0] / g);
    // Braking accelerates the car towards positive z, so 9.81 m/s² there gives -1 g.
    frame.g_lon = number(-acceleration[2] / g);  // the game's z axis points out of the back of the car
    std::ranges::transform(orientation, frame.orientation_matrix.begin(), floats);
    frame.player_heading = heading_of(orientation);
    // Without a motion block for this car, the standing still tells where it is.
    frame.player_world_position =
        floats(scene.motion_is_known ? car[motion::position] : standing[scoring::position]);
    frame.path_lateral = number(standing[scoring::path_lateral]);
    frame.track_edge = number(standing[scoring::track_edge]);
    // Judged by the distance from the path alone, more than 10 m to either side; the track edge
    // plays no part.
    frame.is_off_track = std::fabs(standing[scoring::path_lateral]) > widest_line;
    // The surface under the first wheel stands for the whole car.
    frame.track_surface = car.row(motion::wheels, 0)[motion::wheel::surface];
}

void fill_engine(TelemetryData& frame, const Fields& car) {
    frame.rpms = number(car[motion::rpm]);
    frame.max_rpms = number(car[motion::max_rpm]);
    frame.is_engine_running = car[motion::rpm] > 0;
    frame.water_temp = number(car[motion::water_temp]);
    frame.oil_temp = number(car[motion::oil_temp]);
    frame.turbo_pressure = number(car[motion::turbo_boost] / pascal_of_bar);
    frame.engine_overheating = car[motion::overheating] != 0;
    frame.fuel = number(car[motion::fuel]);
    frame.fuel_capacity = number(car[motion::tank]);
    // A car without an electric motor leaves these three fields at their defaults, so an empty
    // battery is not reported for it.
    if (const std::uint8_t motor = car[motion::motor]; motor != no_motor) {
        frame.ers_store_energy = number(car[motion::battery]);
        frame.ers_deploy_mode = motor;
        frame.p2p_active = motor == drives;
    }
    frame.front_downforce = number(car[motion::front_downforce]);
    frame.rear_downforce = number(car[motion::rear_downforce]);
    frame.aero_drag = number(car[motion::drag]);
}

// A game that says nothing of the tyres has 0 there.
Told<Wheels> known_wear(const Wheels& tread_left) {
    // One wheel at 0 is enough to leave the wear of all four untold.
    if (std::ranges::min(tread_left) <= 0) return {};
    return wear_of(tread_left);
}

double mean_surface_temp(const Fields& wheel) {
    double sum = 0;
    int known = 0;
    for (const double temperature : wheel.as_published(surface_temp)) {
        // A single NaN would spoil the sum, so it is left out of both sum and count: 350, NaN and
        // 360 give 355. With no finite reading the mean is 0.
        if (!std::isfinite(temperature)) continue;
        sum += temperature;
        ++known;
    }
    return known > 0 ? sum / known : 0;
}

std::array<Vec3, 4> tread_temps(const Fields& car) {
    std::array<Vec3, 4> wheels{};
    for (std::size_t wheel = 0; wheel < wheels.size(); ++wheel) {
        const Vector tread = car.row(motion::wheels, wheel)[motion::wheel::inner_temp];
        // The block lists each tread from left to right. The wheel's index goes along because the
        // inner edge lies on opposite sides for left and right wheels.
        wheels[wheel] = tread_from_inside(wheel, {celsius(tread[0]), celsius(tread[1]), celsius(tread[2])});
    }
    return wheels;
}

void fill_tyres(TelemetryData& frame, const Fields& car) {
    using namespace motion::wheel;
    frame.tyre_compound_name = car[motion::compound];
    frame.tyre_compound = car[motion::compound_index];
    frame.tyre_core_temp = each_wheel(car, [](const Fields& wheel) {
        // The mean is taken before the unit is judged: 350, 360 and 370 K make 360 K, which is
        // 86.85 °C.
        const Vector tread = wheel[inner_temp];
        return celsius((tread[0] + tread[1] + tread[2]) / 3);
    });
    frame.tyre_surface_temp =
        each_wheel(car, [](const Fields& wheel) { return celsius(mean_surface_temp(wheel)); });
    frame.tyre_inner_temp = tread_temps(car);
    // 170 kPa becomes about 24.66 psi.
    frame.tyre_pressure = each_wheel(car, pressure, psi_per_kpa);
    frame.tyre_wear = known_wear(each_wheel(car, tread_left));

    constexpr double slowest = 3, slowest_sideways = 1;  // m/s
    const double speed = car[motion::velocity][2];
    // Driving forwards makes the speed negative. At -50 m/s, a patch speed of -10 gives a slip of
    // -0.2, and it is such negative values that AbsDetection counts as sliding. Below 3 m/s the
    // slip is set to 0, because dividing by a tiny speed would blow it up.
    const Wheels slip = each_wheel(car, [&](const Fields& wheel) {
        return std::fabs(speed) < slowest ? 0 : std::clamp(-wheel[longitudinal_patch] / speed, -1.0, 1.0);
    });
    frame.slip_ratio = slip;
    frame.wheel_slip = sizes(slip);
    // An angle in radians: 2 m/s sideways at 20 m/s along gives about 0.1. The floor of 1 m/s
    // keeps small sideways movements of a nearly standing car from looking like large angles.
    frame.slip_angle = each_wheel(car, [&](const Fields& wheel) {
        return std::atan2(wheel[lateral_patch] - wheel[lateral_ground],
                          std::max(std::fabs(wheel[longitudinal_ground]), slowest_sideways));
    });
}

// The pressures that the tyres were set to, from what the road and the air have added.
Wheels estimated_cold_pressures(const Scene& scene) {
    // Measured against a road of 25 °C and air of 20 °C: 35 and 25 add 0.2 and 0.05, so 0.25 psi.
    // Colder conditions make it negative and raise the estimate.
    const double warmth =
        (scene.session[scoring::track_temp] - 25) * 0.02 + (scene.session[scoring::ambient_temp] - 20) * 0.01;
    Wheels cold{};
    for (std::size_t wheel = 0; wheel < cold.size(); ++wheel) {
        // What driving itself adds, in psi; the first two wheels are the front ones.
        const double driving = wheel < 2 ? 1.0 : 1.3;
        const double hot = scene.motion.row(motion::wheels, wheel)[motion::wheel::pressure] * psi_per_kpa;
        // Rounded to a tenth: 180 kPa is 26.11 psi, and less 0.25 and 1.0 it gives 24.9 for a
        // front wheel.
        cold[wheel] = number(std::round((hot - warmth - driving) * 10) / 10);
    }
    return cold;
}

void fill_chassis(TelemetryData& frame, const Fields& car) {
    using namespace motion::wheel;
    constexpr double mm = 1000;
    frame.suspension_travel = each_wheel(car, deflection, mm);
    const Wheels height = each_wheel(car, ride_height, mm);
    frame.ride_height = axle_means(height);
    frame.brake_pressure = each_wheel(car, brake_pressure);
    // The game gives the rear share, the frame the front one in percent: 0.44 becomes 56.
    frame.brake_bias = number((1 - car[motion::rear_brake_bias]) * 100);
}

void fill_damage(TelemetryData& frame, const Fields& car) {
    constexpr float worst_dent = 2;
    const auto dents = car[motion::dents];
    // The worst dent among the given places, scaled so that 1 gives 0.5 and 2 gives 1.
    const auto damage = [&](auto... places) {
        return static_cast<float>(std::max({dents[static_cast<std::size_t>(places)]...})) / worst_dent;
    };
    frame.lost_part = 1;
    // Places run round the car from the front, so 1 and 7 are the front corners and 3 and 5 the
    // rear ones. Corners count towards front or rear, not towards the sides.
    frame.car_damage_front = frame.car_damage_aero = damage(0, 1, 7);
    frame.car_damage_left = damage(2);
    frame.car_damage_rear = damage(3, 4, 5);
    frame.car_damage_right = damage(6);
    // A sum and not a share: eight dents of 2 give 8.
    frame.damage_total = static_cast<float>(std::accumulate(dents.begin(), dents.end(), 0)) / worst_dent;
    frame.suspension_damage =
        each_wheel(car, [](const Fields& wheel) { return wheel[motion::wheel::lost] != 0 ? 1 : 0; });
    frame.car_damage_suspension = std::ranges::max(frame.suspension_damage);
    frame.last_impact_time = car[motion::last_impact_time];
    frame.last_impact_magnitude = number(car[motion::last_impact_magnitude]);
    frame.detached = car[motion::part_lost] != 0;
}

// Some of what the blocks leave out
void fill_condition(TelemetryData& frame, const LiveValues& live) {
    // Values that are not known become 0 for all wheels.
    frame.pad_life = live.brakes.value_or(Wheels{});
    frame.disc_life = live.discs.value_or(Wheels{});
    frame.pads_left = percent_left(frame.pad_life, 1);
    frame.discs_left = percent_left(frame.disc_life, 1);
    // Only wheels still at 0 take the live value, so a wheel that the block reports as lost keeps
    // its 1.
    if (live.suspension_damage)
        for (std::size_t wheel = 0; wheel < frame.suspension_damage.size(); ++wheel)
            if (frame.suspension_damage[wheel] == 0)
                frame.suspension_damage[wheel] = (*live.suspension_damage)[wheel];
    // The block's own tread goes first; the live one only fills in where that told nothing.
    if (live.tyres && !frame.tyre_wear.is_told()) frame.tyre_wear = known_wear(*live.tyres);
}

}

TelemetryData car_frame(const Scene& scene, const RoadPositions& road, const LiveValues& live) {
    TelemetryData frame;
    frame.track = scene.session[scoring::track];
    frame.car = scene.motion[motion::vehicle];
    frame.vehicle_class = scene.standing[scoring::car_class];
    // Grip is simply what wetness leaves: 0.3 gives 0.7.
    frame.surface_grip = std::clamp(1 - number(scene.session[scoring::wetness]), 0.0F, 1.0F);
    frame.game_session_status = scene.session[scoring::in_real_time] == 1 ? GameSessionStatus::Active
                                                                          : GameSessionStatus::MenuOrInactive;
    fill_lap(frame, scene, road);
    fill_controls(frame, scene.motion);
    fill_movement(frame, scene);
    fill_engine(frame, scene.motion);
    fill_tyres(frame, scene.motion);
    // Known set pressures replace the estimate for all four wheels at once.
    frame.cold_tyre_pressure = live.cold_pressures.value_or(estimated_cold_pressures(scene));
    fill_chassis(frame, scene.motion);
    fill_damage(frame, scene.motion);
    // Without a player, pad and disc life keep their defaults, and damage and wear stay as the
    // blocks gave them.
    if (scene.has_player) fill_condition(frame, live);
    return frame;
}

}
