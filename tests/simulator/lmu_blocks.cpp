#include "lmu_blocks.h"

#include "circuit.h"
#include "telemetry/lmu/buffers.h"

#include <cmath>

namespace simulator {
namespace {

using namespace telemetry::lmu;

constexpr double kelvin = 273.15, kpa_per_psi = 6.894757;

// The columns are the car's axes: to its left, up, and out of its back.
Rotation orientation_of(double direction) {
    const double x = std::sin(direction), z = std::cos(direction);
    return {{{-z, 0, -x}, {0, 1, 0}, {x, 0, -z}}};
}

std::uint8_t phase_of(const Moment& moment) {
    if (moment.is_over) return session_over;
    if (!moment.has_started) return formation_lap;
    return moment.flag == TrackFlag::yellow ? full_course_yellow : green_flag;
}

std::string driver_name(std::size_t car) {
    const Driver driver = driver_of(static_cast<int>(car));
    return driver.first_name + " " + driver.last_name;
}

// As far as a car at usual speed gets in that time
double seconds_behind(const CarState& car, const CarState& other) {
    constexpr double usual_lap = 140;
    return (other.completed_laps - car.completed_laps + other.lap_fraction - car.lap_fraction) * usual_lap;
}

const CarState& at_position(const Moment& moment, int position) {
    return *std::ranges::find(moment.cars, position, &CarState::position);
}

}

LmuCar lmu_car(std::size_t car) {
    constexpr std::array<std::string_view, 3> teams{"Porsche Penske Motorsport", "Inter Europol Competition",
                                                    "Team WRT"};
    constexpr std::array<std::string_view, 3> suffixes{"LMDh", "LMP2", "LMGT3"},
        classes{"Hyper", "LMP2", "GT3"};
    const std::size_t kind = car % 3;
    const std::string team(teams[kind]);
    return {.vehicle = team + " 2025 #" + std::to_string(driver_of(static_cast<int>(car)).number) + ":"
                       + std::string(suffixes[kind]),
            .car_class = std::string(classes[kind]),
            .team = team};
}

LmuBlocks::LmuBlocks(const std::string& folder)
    : motion(folder, "$rFactor2SMMP_Telemetry$", motion::size),
      scoring(folder, "$rFactor2SMMP_Scoring$", scoring::size),
      camera(folder, "$rFactor2SMMP_Graphics$", camera::size) {}

void LmuBlocks::publish(const Moment& moment, Screen screen, int session) {
    if (screen == Screen::pause) return;
    ++version_;
    for (PublishedBlock* block : {&motion, &scoring, &camera}) {
        block->set(version_begin, version_);
        block->set(version_end, version_);
    }
    set_session(moment, session);
    scoring.set(scoring::in_real_time, screen == Screen::driving);
    if (screen == Screen::menu) scoring.set(scoring::phase, before_session);
    const auto count = static_cast<std::int32_t>(moment.cars.size());
    motion.set(motion::count, count);
    scoring.set(scoring::count, count);
    for (std::size_t car = 0; car < moment.cars.size(); ++car) {
        set_standing(moment, car);
        set_motion(moment, car);
    }
    camera.set(camera::car, moment.player);
    if (retouch) retouch();
    motion.publish();
    scoring.publish();
    camera.publish();
}

void LmuBlocks::set_session(const Moment& moment, int session) {
    constexpr std::array<std::int32_t, 3> first_of_kind{1, 5, 10};
    scoring.set(scoring::track, "Circuit de Spa-Francorchamps");
    scoring.set(scoring::session, first_of_kind[static_cast<std::size_t>(moment.kind)] + session % 4);
    scoring.set(scoring::now, moment.time);
    scoring.set(scoring::end, moment.time + moment.time_left);
    scoring.set(scoring::max_laps, moment.kind == Kind::race ? moment.laps : 0x7FFF'FFFF);
    scoring.set(scoring::lap_length, spa().length());
    scoring.set(scoring::phase, phase_of(moment));
    scoring.set(scoring::yellow, moment.flag == TrackFlag::yellow ? 2 : 0);
    scoring.set(scoring::ambient_temp, 22);
    scoring.set(scoring::track_temp, 30);
    scoring.set(scoring::wind_x, 3);
}

void LmuBlocks::set_standing(const Moment& moment, std::size_t index) {
    const CarState& car = moment.cars[index];
    SectorTimes& sectors = sectors_[index];
    if (car.sector == 0) sectors = {};
    if (car.sector == 1) sectors.first = car.last_sector.value_or(0);
    if (car.sector == 2) sectors.second = car.last_sector.value_or(0);
    const LmuCar about = lmu_car(index);

    WrittenFields row = scoring.row(scoring::cars, index);
    row.set(scoring::id, static_cast<std::int32_t>(index));
    row.set(scoring::driver, driver_name(index));
    row.set(scoring::vehicle, about.vehicle);
    row.set(scoring::car_class, about.car_class);
    row.set(scoring::is_player, static_cast<int>(index) == moment.player);
    row.set(scoring::laps, static_cast<std::int16_t>(std::max(car.completed_laps, 0)));
    row.set(scoring::sector, static_cast<std::int8_t>((car.sector + 1) % 3));
    row.set(scoring::finish, car.has_finished ? finished : still_racing);
    row.set(scoring::lap_distance, car.metres);
    row.set(scoring::best_lap, car.best_lap.value_or(-1));
    row.set(scoring::last_lap, car.last_lap.value_or(-1));
    row.set(scoring::last_sector_1, car.last_lap_sectors[0]);
    row.set(scoring::last_sectors_1_2, car.last_lap_sectors[0] + car.last_lap_sectors[1]);
    row.set(scoring::sector_1, sectors.first);
    row.set(scoring::sectors_1_2, sectors.second > 0 ? sectors.first + sectors.second : 0);
    row.set(scoring::lap_start, moment.time - car.lap_time);
    row.set(scoring::lap_time, car.lap_time);
    row.set(scoring::pit_stops, static_cast<std::int16_t>(car.pit_stops));
    row.set(scoring::in_pits, car.place != Place::track);
    constexpr std::array<std::uint8_t, 5> pit_states{0, 2, 2, 3, 4};
    row.set(scoring::pit_state, pit_states[static_cast<std::size_t>(car.place)]);
    row.set(scoring::place, static_cast<std::uint8_t>(car.position));
    const bool leads = car.position == 1;
    row.set(scoring::behind_next, leads ? 0 : seconds_behind(car, at_position(moment, car.position - 1)));
    row.set(scoring::behind_leader, leads ? 0 : seconds_behind(car, at_position(moment, 1)));
    row.set(scoring::position, car.coordinates);
    row.set(scoring::velocity, {0, 0, -car.speed});
    row.set(scoring::orientation, orientation_of(car.direction));
    row.set(scoring::counting, 2);
}

void LmuBlocks::set_motion(const Moment& moment, std::size_t index) {
    const CarState& car = moment.cars[index];
    WrittenFields row = motion.row(motion::cars, index);
    row.set(motion::id, static_cast<std::int32_t>(index));
    row.set(motion::time, moment.time);
    row.set(motion::lap, std::max(car.completed_laps, 0) + 1);
    row.set(motion::vehicle, lmu_car(index).vehicle);
    row.set(motion::position, car.coordinates);
    row.set(motion::velocity, {0, 0, -car.speed});
    row.set(motion::acceleration, {-car.to_right, 0, -car.forward});
    row.set(motion::orientation, orientation_of(car.direction));
    row.set(motion::gear, car.gear);
    row.set(motion::rpm, car.rpm);
    row.set(motion::max_rpm, 9250);
    row.set(motion::water_temp, 88);
    row.set(motion::oil_temp, 102);
    row.set(motion::throttle, car.throttle);
    row.set(motion::applied_throttle, car.throttle);
    row.set(motion::brake, car.brake);
    row.set(motion::steering_range, 480);
    row.set(motion::applied_steering, car.wheel_angle / 240);
    row.set(motion::fuel, car.fuel);
    row.set(motion::tank, 120);
    row.set(motion::compound, "Medium");
    row.set(motion::pit_limiter, car.place != Place::track);
    row.set(motion::rear_brake_bias, 0.43);
    if (lmu_car(index).car_class == "Hyper") row.set(motion::battery, 0.5);
    set_wheels(row, car);
}

void LmuBlocks::set_wheels(WrittenFields car_motion, const CarState& car) {
    namespace wheel = motion::wheel;
    for (std::size_t i = 0; i < 4; ++i) {
        WrittenFields row = car_motion.row(motion::wheels, i);
        const double tyre = car.tyre_temp[i] + kelvin;
        row.set(wheel::deflection, 0.04);
        row.set(wheel::ride_height, i < 2 ? 0.055 : 0.07);
        row.set(wheel::brake_temp, car.brake_temp[i] + kelvin);
        row.set(wheel::pressure, car.tyre_pressure[i] * kpa_per_psi);
        row.set(wheel::surface_temp, {tyre, tyre, tyre});
        row.set(wheel::inner_temp, {tyre, tyre, tyre});
        row.set(wheel::tread_left, 1 - car.tyre_wear);
        row.set(wheel::longitudinal_ground, car.speed);
    }
}

}
