#include "f1_cars.h"

#include "circuit.h"
#include "consumption.h"
#include "floats.h"
#include "race_timing.h"

#include <cmath>
#include <numbers>

namespace simulator {
namespace {

namespace f1 = telemetry::f1;
using f1::Format;

constexpr double g = 9.81;

template <class T, class From>
std::array<T, 4> wheels(const std::array<From, 4>& from) {
    const auto number = [&](std::size_t i) { return static_cast<T>(from[i]); };
    return {number(2), number(3), number(0), number(1)};
}
std::uint8_t byte(int value) { return static_cast<std::uint8_t>(value); }

// After each stop another one, as the rules ask for
struct Compound {
    std::uint8_t actual, visual;
};
Compound compound_of(const Moment& moment, std::size_t stint) {
    constexpr Compound medium{18, 17}, hard{19, 18}, wet{8, 8};
    return moment.choices.wets > 0 ? wet : stint % 2 == 0 ? medium : hard;
}

std::uint32_t milliseconds(double seconds) {
    return static_cast<std::uint32_t>(std::lround(std::max(seconds, 0.0) * 1000));
}

void write_time(WrittenFields car, const f1::lap_data::SplitTime& time, double seconds) {
    car.set(time.minutes, byte(static_cast<int>(milliseconds(seconds) / 60'000)));
    car.set(time.ms, static_cast<std::uint16_t>(milliseconds(seconds) % 60'000));
}

bool is_in_garage(const CarState& car) { return car.stage == Stage::garage; }
bool is_timed(const CarState& car) { return car.stage == Stage::lap || car.stage == Stage::in_lap; }

std::uint8_t driver_status(const CarState& car, Kind kind) {
    using enum f1_only::lap::DriverStatus;
    if (kind == Kind::race) return on_track;
    switch (car.stage) {
        case Stage::garage: return in_garage;
        case Stage::out_lap: return out_lap;
        case Stage::in_lap: return in_lap;
        default: return flying_lap;
    }
}

enum Result : std::uint8_t { inactive = 1, active, finished, disqualified = 5, retired = 7 };
std::uint8_t result_of(const CarState& car) {
    if (car.penalty == Penalty::disqualified) return disqualified;
    return car.has_left ? inactive : car.has_finished ? finished : active;
}

// From the third lap on, who is within a second of the car ahead may open his wing on the two long straights.
constexpr std::array<std::array<double, 2>, 2> drs_zones{{{1'150, 2'150}, {6'800, 7'004}}};
struct Drs {
    bool is_allowed = false;
    double ahead = 0;  // m to the next zone
};
Drs drs_of(const CarState& car, const Moment& moment) {
    if (moment.kind != Kind::race || moment.choices.rain > 0 || car.completed_laps < 2 || car.position == 1
        || car.place != Place::track
        || std::fabs(seconds_behind(car, at_position(moment, car.position - 1))) > 1)
        return {};
    for (const auto& [from, to] : drs_zones) {
        if (car.metres >= from && car.metres < to) return {true, 0};
        if (car.metres < from && from - car.metres < 400) return {false, from - car.metres};
    }
    return {};
}

std::uint8_t seconds_to_add(const CarState& car) { return car.penalty == Penalty::seconds ? 5 : 0; }

// Who is still out comes home in the result, too.
int laps_at_end(const CarState& car) {
    return std::max(car.completed_laps, 0) + (car.has_finished || car.has_left ? 0 : 1);
}

std::uint8_t pit_status(const CarState& car) {
    if (is_in_garage(car)) return 1;
    return car.place == Place::track ? 0 : car.place == Place::box ? 2 : 1;
}

}

void write_f1_motion(F1Packet& packet, std::size_t index, const CarState& car) {
    namespace m = f1::motion;
    WrittenFields entry = packet.car(index);
    // To the thousandth, which is as much as the last format tells.
    const auto lateral = std::lround(-car.to_right / g * 1000),
               longitudinal = std::lround(car.forward / g * 1000);
    entry.set(m::position, floats(car.coordinates));
    entry.set(f1_only::motion::velocity, floats(car.velocity));
    if (packet.format == Format::f1_26) {
        entry.set(m::lateral_mg, static_cast<std::int16_t>(lateral));
        entry.set(m::longitudinal_mg, static_cast<std::int16_t>(longitudinal));
    } else {
        entry.set(m::lateral_g, static_cast<float>(lateral) / 1000);
        entry.set(m::longitudinal_g, static_cast<float>(longitudinal) / 1000);
    }
    entry.set(m::yaw.in(packet.format), as_float(-car.direction));
}

// Who comes out of the garage has the number of the lap that the line begins, and below 0 how far it is to
// there. Who has finished a race keeps the number of his last lap.
void write_f1_lap(F1Packet& packet, std::size_t index, const Moment& moment) {
    namespace l = f1::lap_data;
    const CarState& car = moment.cars[index];
    WrittenFields entry = packet.car(index);
    const int laps = std::max(car.completed_laps, 0);
    const double distance = is_timed(car) ? car.metres : -car.run_up;
    entry.set(l::last_lap, milliseconds(car.last_lap.value_or(0)));
    entry.set(l::lap_time, is_timed(car) ? milliseconds(car.lap_time) : 0);
    if (is_timed(car)) {
        if (car.sector > 0) write_time(entry, l::first_sector, car.lap_sectors[0]);
        if (car.sector > 1) write_time(entry, l::second_sector, car.lap_sectors[1]);
    }
    entry.set(l::distance, as_float(distance));
    entry.set(f1_only::lap::total_distance, as_float(laps * circuit().length() + distance));
    entry.set(l::position, byte(car.position));
    entry.set(f1_only::lap::grid_position, moment.kind == Kind::race ? byte(static_cast<int>(index) + 1) : 0);
    entry.set(l::lap, byte(moment.kind == Kind::race && car.has_finished ? laps : laps + 1));
    entry.set(l::pit_status, pit_status(car));
    entry.set(l::pit_lane_timer, car.place != Place::track && is_timed(car));
    entry.set(l::pit_stops, byte(car.pit_stops));
    entry.set(l::sector, byte(car.sector));
    entry.set(f1_only::lap::driver_status, driver_status(car, moment.kind));
    entry.set(l::result, result_of(car));
    entry.set(l::is_invalid, car.lap_is_lost);
    entry.set(l::penalties, seconds_to_add(car));
    entry.set(l::drive_throughs, car.penalty == Penalty::drive_through);
    entry.set(l::stop_gos, car.penalty == Penalty::stop_and_go);
    if (moment.kind != Kind::race || car.position == 1) return;
    const auto behind = [&](int position) {
        return std::max(0.0, seconds_behind(car, at_position(moment, position)));
    };
    write_time(entry, l::to_front, behind(car.position - 1));
    write_time(entry, l::to_leader, behind(1));
}

void write_f1_participant(F1Packet& packet, std::size_t index, const Moment& moment) {
    namespace p = f1::participants;
    constexpr int first_of_2026 = 476, teams_of_2026 = 11;
    const int car = static_cast<int>(index);
    const Driver driver = driver_of(car);
    WrittenFields entry = packet.car(index);
    packet.fields().set(f1_only::cars, byte(static_cast<int>(moment.cars.size())));
    entry.set(f1_only::participant::is_computer, car != moment.player);
    if (packet.format == Format::f1_26)
        entry.set(p::wide_team, static_cast<std::uint16_t>(first_of_2026 + car % teams_of_2026));
    else
        entry.set(p::team, byte(car % 10));
    entry.set(p::number.in(packet.format), byte(driver.number));
    entry.set(f1::in(packet.format, p::name), driver.name());
}

void write_f1_setup(F1Packet& packet, std::size_t index, const CarState& car) {
    namespace s = f1_only::setup;
    WrittenFields entry = packet.car(index);
    entry.set(s::front_wing, 30);
    entry.set(s::rear_wing, 25);
    entry.set(s::brake_pressure, 100);
    entry.set(s::brake_bias, 57);
    entry.set(s::tyre_pressure, {21.5F, 21.5F, 24.5F, 24.5F});
    entry.set(s::fuel, as_float(car.fuel));
}

void write_f1_telemetry(F1Packet& packet, std::size_t index, const CarState& car) {
    namespace c = f1::car_telemetry;
    const std::uint8_t engine_temp = byte(static_cast<int>(car.water_temp) + 17);
    WrittenFields entry = packet.car(index);
    entry.set(c::speed, static_cast<std::uint16_t>(std::lround(car.speed * 3.6)));
    entry.set(c::throttle, as_float(car.throttle));
    entry.set(c::brake, as_float(car.brake));
    entry.set(c::steering, as_float(car.wheel_angle / 180));
    entry.set(c::gear, static_cast<std::int8_t>(car.gear));
    entry.set(c::rpm, static_cast<std::uint16_t>(car.rpm));
    const double lit = std::clamp((car.rpm / shift_rpm - 0.8) / 0.2, 0.0, 1.0);
    entry.set(c::shift_lights, byte(static_cast<int>(100 * lit)));
    entry.set(c::brake_temp, wheels<std::uint16_t>(car.brake_temp));
    entry.set(c::tyre_surface_temp, wheels<std::uint8_t>(car.tyre_temp));
    entry.set(c::tyre_core_temp, wheels<std::uint8_t>(car.tyre_temp));
    if (packet.format == Format::f1_26)
        entry.set(c::short_engine_temp, engine_temp);
    else
        entry.set(c::engine_temp, engine_temp);
    entry.set(c::tyre_pressure.in(packet.format), wheels<float>(car.tyre_pressure));
}

void write_f1_status(F1Packet& packet, std::size_t index, const Moment& moment) {
    namespace c = f1::car_status;
    const CarState& car = moment.cars[index];
    WrittenFields entry = packet.car(index);
    // In a race what is left at its end
    const double laps_to_go =
        moment.kind == Kind::race ? moment.laps - std::max(car.completed_laps, 0) - car.lap_fraction : 0;
    constexpr std::int8_t blue = 2, yellow = 3;
    if (moment.flag == TrackFlag::yellow || is_being_lapped(moment, car))
        entry.set(c::flag, moment.flag == TrackFlag::yellow ? yellow : blue);
    entry.set(f1_only::status::fuel_mix, 1);
    entry.set(c::brake_bias, 57);
    entry.set(c::pit_limiter, car.place != Place::track);
    entry.set(c::fuel, as_float(car.fuel));
    entry.set(c::tank, 110);
    entry.set(c::fuel_laps, as_float(car.fuel / fuel_per_lap() - laps_to_go));
    entry.set(c::max_rpm, 13'000);
    entry.set(f1_only::status::idle_rpm, 4'000);
    entry.set(f1_only::status::gears, 9);
    const Compound tyres = compound_of(moment, static_cast<std::size_t>(car.pit_stops));
    entry.set(c::compound, tyres.actual);
    entry.set(c::visual_compound, tyres.visual);
    entry.set(c::tyre_age, byte(static_cast<int>(car.laps_in_stint)));
    entry.set(f1_only::status::engine_power, as_float(600'000 * car.throttle));
    entry.set(f1_only::status::hybrid_power, as_float(120'000 * car.throttle));
    const Drs drs = drs_of(car, moment);
    entry.set(c::drs_allowed, drs.is_allowed);
    entry.set(c::drs_distance, static_cast<std::uint16_t>(drs.ahead));
    // Deployed on the way to Les Combes, and won back on the brakes
    entry.set(c::hybrid_charge,
              as_float(4e6 * (0.52 + 0.42 * std::cos(2 * std::numbers::pi * (car.lap_fraction + 0.1)))));
    entry.set(c::hybrid_mode, 1);
    entry.set(f1_only::status::harvested, 1e6F);
    entry.set(c::hybrid_deployed.in(packet.format), 1e6F);
}

void write_f1_damage(F1Packet& packet, std::size_t index, const CarState& car, bool has_crashed) {
    WrittenFields entry = packet.car(index);
    entry.set(f1::car_damage::tyre_wear, all_wheels(as_float(car.tyre_wear * 100)));
    const std::uint8_t wing = byte(static_cast<int>(car.front_damage * 100));
    if (has_crashed)
        entry.set(f1::car_damage::body.in(packet.format), {10, 20, 30, 0, 0, 0});
    else
        entry.set(f1::car_damage::body.in(packet.format), {wing, wing, 0, 0, 0, 0});
}

void write_f1_result(F1Packet& packet, std::size_t index, const Moment& moment) {
    namespace r = f1::final_classification;
    const CarState& car = moment.cars[index];
    const bool is_race = moment.kind == Kind::race;
    const auto merit = [](const CarState& each) {
        return std::pair(-laps_at_end(each), each.finish_time + seconds_to_add(each));
    };
    const auto better =
        std::ranges::count_if(moment.cars, [&](const CarState& other) { return merit(other) < merit(car); });
    WrittenFields entry = packet.car(index);
    entry.set(r::position, byte(is_race ? static_cast<int>(better) + 1 : car.position));
    entry.set(r::laps, byte(is_race ? laps_at_end(car) : std::max(car.completed_laps, 0)));
    entry.set(r::result, car.penalty == Penalty::disqualified ? disqualified
                         : car.has_left && !car.has_finished  ? retired
                                                              : finished);
    entry.set(r::best_lap.in(packet.format), milliseconds(car.best_lap.value_or(0)));
    if (!is_race) return;
    entry.set(r::race_time.in(packet.format), car.finish_time - moment.started_at);
    entry.set(r::penalties.in(packet.format), seconds_to_add(car));
}

F1Packet f1_history(std::size_t index, std::span<const F1Lap> laps, const Moment& moment, Format format) {
    namespace h = f1::session_history;
    namespace only = f1_only::history_entry;
    F1Packet packet(f1::PacketId::session_history, format);
    WrittenFields fields = packet.fields();
    const auto best = std::ranges::min_element(laps, {}, &F1Lap::time);
    fields.set(h::car, byte(static_cast<int>(index)));
    fields.set(only::laps, byte(static_cast<int>(laps.size()) + 1));  // the present one, too
    const auto stints = std::min(static_cast<std::size_t>(moment.cars[index].pit_stops) + 1, h::stints.count);
    fields.set(only::stints, byte(static_cast<int>(stints)));
    for (std::size_t stint = 0; stint < stints; ++stint)
        fields.row(h::stints, stint).set(h::visual_compound, compound_of(moment, stint).visual);
    if (best != laps.end()) fields.set(h::best_lap, byte(static_cast<int>(best - laps.begin()) + 1));
    for (std::size_t lap = 0; lap < std::min(laps.size(), h::laps.count); ++lap) {
        WrittenFields entry = fields.row(h::laps, lap);
        entry.set(h::lap_time, milliseconds(laps[lap].time));
        for (std::size_t sector = 0; sector < 3; ++sector)
            write_time(entry, {{4 + 3 * sector}, {6 + 3 * sector}}, laps[lap].sectors[sector]);
        entry.set(only::valid, 15);
    }
    return packet;
}

F1Packet f1_lap_positions(std::span<const std::vector<F1Lap>> driven, Format format) {
    constexpr std::size_t most_laps = 50, first_lap = 31;
    F1Packet packet(f1_only::lap_positions, format);
    WrittenFields fields = packet.fields();
    std::size_t laps = 0;  // begun, the first one from the grid
    for (std::size_t car = 0; car < driven.size(); ++car) {
        laps = std::min(std::max(laps, driven[car].size() + 1), most_laps);
        for (std::size_t lap = 0; lap < std::min(driven[car].size() + 1, most_laps); ++lap)
            fields.set(f1_only::Byte{first_lap + lap * in(format, f1::cars_of_format) + car},
                       byte(lap == 0 ? static_cast<int>(car) + 1 : driven[car][lap - 1].position));
    }
    fields.set(f1_only::Byte{f1::header::size}, byte(static_cast<int>(laps)));
    return packet;
}

F1Packet f1_motion_ex(const CarState& car, Format format) {
    namespace m = f1::motion_ex;
    F1Packet packet(f1::PacketId::motion_ex, format);
    WrittenFields fields = packet.fields();
    const auto speed = as_float(car.speed);
    fields.set(m::suspension, all_wheels(12));
    fields.set(f1_only::motion_ex::wheel_speed, all_wheels(speed));
    fields.set(m::slip_ratio, all_wheels(as_float(car.forward / g * 0.01)));
    fields.set(m::slip_angle, all_wheels(as_float(car.to_right / g * 0.01)));
    fields.set(m::local_velocity, {0, 0, speed});
    if (speed > 0) fields.set(f1_only::motion_ex::angular_velocity, {0, as_float(car.to_right) / speed, 0});
    return packet;
}

}
