#include "f1.h"

#include "circuit.h"
#include "floats.h"
#include "published_block.h"

#include <cmath>
#include <utility>

namespace simulator {
namespace {

namespace f1 = telemetry::f1;
using f1::Format, f1::PacketId;

template <class T, class From>
std::array<T, 4> wheels(const std::array<From, 4>& from) {
    const auto number = [&](std::size_t i) { return static_cast<T>(from[i]); };
    return {number(2), number(3), number(0), number(1)};
}
std::uint8_t byte(int value) { return static_cast<std::uint8_t>(value); }

class Packet {
public:
    Packet(PacketId id, Format format)
        : type(*f1::packet_type(static_cast<std::uint8_t>(id))),
          format(format),
          bytes(std::max(f1::in(format, type.size), least)) {
        fields().set(f1::header::packet_id, static_cast<std::uint8_t>(id));
    }
    WrittenFields fields() { return WrittenFields(bytes); }
    WrittenFields car(std::size_t index) {
        return fields().row(
            {type.first_car, f1::in(format, type.car_size), f1::in(format, f1::cars_of_format)}, index);
    }

    static constexpr std::size_t least =
        155;  // the first formats' session is longer than what is needed of it
    const f1::PacketType& type;
    Format format;
    std::vector<std::byte> bytes;
};

void write_time(WrittenFields car, const f1::lap_data::SplitTime& time, double seconds) {
    const auto ms = static_cast<int>(std::lround(seconds * 1000));
    car.set(time.minutes, byte(ms / 60'000));
    car.set(time.ms, static_cast<std::uint16_t>(ms % 60'000));
}

void write_lap(WrittenFields entry, const CarState& car) {
    namespace l = f1::lap_data;
    constexpr std::uint8_t active = 2, finished = 3;
    const auto ms = [](double seconds) { return static_cast<std::uint32_t>(std::lround(seconds * 1000)); };
    entry.set(l::last_lap, ms(car.last_lap.value_or(0)));
    entry.set(l::lap_time, ms(std::max(car.completed_laps < 0 ? 0 : car.lap_time, 0.0)));
    if (car.sector == 1) write_time(entry, l::first_sector, car.last_sector.value_or(0));
    if (car.sector == 2) write_time(entry, l::second_sector, car.last_sector.value_or(0));
    entry.set(l::distance, as_float(car.metres));
    entry.set(l::position, byte(car.position));
    entry.set(l::lap, byte(std::max(car.completed_laps, 0) + 1));
    entry.set(l::pit_status, car.place == Place::track ? 0 : car.place == Place::pit_entry ? 1 : 2);
    entry.set(l::pit_lane_timer, car.place != Place::track);
    entry.set(l::pit_stops, byte(car.pit_stops));
    entry.set(l::sector, byte(car.sector));
    entry.set(l::result, car.has_finished ? finished : active);
}

void write_telemetry(WrittenFields entry, const CarState& car, Format format) {
    namespace c = f1::car_telemetry;
    constexpr int engine_temp = 105;
    entry.set(c::speed, static_cast<std::uint16_t>(std::lround(car.speed * 3.6)));
    entry.set(c::throttle, as_float(car.throttle));
    entry.set(c::brake, as_float(car.brake));
    entry.set(c::steering, as_float(car.wheel_angle / 180));
    entry.set(c::gear, static_cast<std::int8_t>(car.gear));
    entry.set(c::rpm, static_cast<std::uint16_t>(car.rpm));
    entry.set(c::brake_temp, wheels<std::uint16_t>(car.brake_temp));
    entry.set(c::tyre_surface_temp, wheels<std::uint8_t>(car.tyre_temp));
    entry.set(c::tyre_core_temp, wheels<std::uint8_t>(car.tyre_temp));
    if (format == Format::f1_26)
        entry.set(c::short_engine_temp, engine_temp);
    else
        entry.set(c::engine_temp, engine_temp);
    entry.set(c::tyre_pressure.in(format), wheels<float>(car.tyre_pressure));
}

void write_status(WrittenFields entry, const CarState& car, Format format) {
    namespace c = f1::car_status;
    constexpr std::uint8_t medium = 17;
    entry.set(c::brake_bias, 57);
    entry.set(c::pit_limiter, car.place != Place::track);
    entry.set(c::fuel, as_float(car.fuel));
    entry.set(c::tank, 110);
    entry.set(c::fuel_laps, as_float(car.fuel / 2.9));
    entry.set(c::max_rpm, 13'000);
    entry.set(c::visual_compound, medium);
    entry.set(c::tyre_age, byte(static_cast<int>(car.laps_in_stint)));
    entry.set(c::hybrid_charge, 4e6F);
    entry.set(c::hybrid_deployed.in(format), 1e6F);
}

void write_motion(WrittenFields entry, const CarState& car, Format format) {
    namespace m = f1::motion;
    constexpr double g = 9.81;
    // To the thousandth, which is as much as the last format tells.
    const auto lateral = std::lround(-car.to_right / g * 1000),
               longitudinal = std::lround(car.forward / g * 1000);
    entry.set(m::position, floats(car.coordinates));
    if (format == Format::f1_26) {
        entry.set(m::lateral_mg, static_cast<std::int16_t>(lateral));
        entry.set(m::longitudinal_mg, static_cast<std::int16_t>(longitudinal));
    } else {
        entry.set(m::lateral_g, static_cast<float>(lateral) / 1000);
        entry.set(m::longitudinal_g, static_cast<float>(longitudinal) / 1000);
    }
    entry.set(m::yaw.in(format), as_float(-car.direction));
}

void write_participant(WrittenFields entry, int car, Format format) {
    namespace p = f1::participants;
    const Driver driver = driver_of(car);
    if (format == Format::f1_26)
        entry.set(p::wide_team, static_cast<std::uint16_t>(car % 10));
    else
        entry.set(p::team, byte(car % 10));
    entry.set(p::number.in(format), byte(driver.number));
    entry.set(f1::in(format, p::name), driver.first_name + " " + driver.last_name);
}

void write_damage(WrittenFields entry, const CarState& car, Format format) {
    entry.set(f1::car_damage::tyre_wear, all_wheels(as_float(car.tyre_wear * 100)));
    entry.set(f1::car_damage::body.in(format), {10, 20, 30, 0, 0, 0});
}

Packet session_packet(const Moment& moment, Format format) {
    namespace s = f1::session;
    constexpr std::array<std::uint8_t, 3> types{1, 5, 15};
    constexpr std::uint8_t spa_of_the_game = 10;
    Packet packet(PacketId::session, format);
    WrittenFields fields = packet.fields();
    fields.set(s::track_temp, 30);
    fields.set(s::air_temp, 22);
    fields.set(s::laps, byte(moment.kind == Kind::race ? moment.laps : 0));
    fields.set(s::track_length, static_cast<std::uint16_t>(spa().length()));
    fields.set(s::type, types[static_cast<std::size_t>(moment.kind)]);
    fields.set(s::track, spa_of_the_game);
    fields.set(s::time_left, static_cast<std::uint16_t>(std::min(moment.time_left, 65'535.0)));
    return packet;
}

}

void F1::send(const std::vector<std::byte>& datagram) const {
    socket_.send({.sin_family = AF_INET,
                  .sin_port = htons(port_),
                  .sin_addr = {htonl(INADDR_LOOPBACK)},
                  .sin_zero = {}},
                 datagram);
}

void F1::publish(const Moment& driven, Screen screen) {
    const Moment moment = driven.with_z_down();
    if (screen == Screen::driving) send_packets(moment);  // otherwise the game is silent
}

void F1::send_packets(const Moment& moment) {
    const auto finish = [&](Packet packet) {
        WrittenFields header = packet.fields();
        header.set(f1::header::format, f1::in(format_, f1::format_numbers));
        header.set(f1::header::session, session_);
        header.set(f1::header::session_time, as_float(moment.time));
        header.set(f1::header::frame, frame_);
        header.set(f1::header::player, byte(moment.player));
        send(packet.bytes);
    };
    const auto cars = [&](PacketId id, auto write) {
        Packet packet(id, format_);
        for (std::size_t i = 0; i < std::min(moment.cars.size(), f1::in(format_, f1::cars_of_format)); ++i)
            write(packet.car(i), i);
        finish(std::move(packet));
    };
    const double before = std::exchange(time_, moment.time);
    const auto is_due = [&](double every) {
        return std::floor(moment.time / every) != std::floor(before / every);
    };

    if (is_due(0.5)) finish(session_packet(moment, format_));
    if (is_due(5))
        cars(PacketId::participants,
             [&](auto entry, auto i) { write_participant(entry, static_cast<int>(i), format_); });
    cars(PacketId::motion, [&](auto entry, auto i) { write_motion(entry, moment.cars[i], format_); });
    cars(PacketId::lap_data, [&](auto entry, auto i) { write_lap(entry, moment.cars[i]); });
    cars(PacketId::car_telemetry,
         [&](auto entry, auto i) { write_telemetry(entry, moment.cars[i], format_); });
    cars(PacketId::car_status, [&](auto entry, auto i) { write_status(entry, moment.cars[i], format_); });
    if (is_due(0.1))
        cars(PacketId::car_damage, [&](auto entry, auto i) { write_damage(entry, moment.cars[i], format_); });
    finish(Packet(PacketId::motion_ex, format_));
    if (is_due(0.05)) {  // what the program has no use for
        for (const auto id : std::array<std::uint8_t, 3>{3, 11, 12}) {
            Packet packet(PacketId::car_status, format_);
            packet.fields().set(f1::header::packet_id, id);
            finish(std::move(packet));
        }
    }
    ++frame_;
}

std::unique_ptr<Game> f1(const Outlets& outlets) {
    constexpr std::uint16_t usual_port = 20'777;
    return std::make_unique<F1>(outlets.port ? outlets.port : usual_port);
}

}
