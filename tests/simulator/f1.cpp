#include "f1.h"

#include "circuit.h"
#include "floats.h"

#include <cmath>
#include <utility>

namespace simulator {
namespace {

using telemetry::f1::PacketId;

const CarState* player_of(const Moment& moment) {
    const auto index = static_cast<std::size_t>(moment.player);
    return index < moment.cars.size() ? &moment.cars[index] : nullptr;  // somebody only watches
}

// No race tells how long it still takes: its clock runs down from two hours, whatever its distance.
double time_left(const Moment& moment) {
    constexpr double of_any_race = 7'200;
    if (moment.kind != Kind::race) return moment.time_left;
    return std::max(0.0, of_any_race - (moment.has_started ? moment.time - moment.started_at : 0));
}

}

void F1::begin_session() {
    ++session_;
    time_ = -1;
    home_at_.reset();
    is_over_ = false;
    driven_.clear();
    crashed_.clear();
    penalized_.clear();
}

void F1::announce(const Happening& happening) {
    if (happening.what == Happening::What::accident) crashed_.insert(happening.car.value_or(0));
    if (happening.what == Happening::What::penalty) penalized_.insert(happening.car.value_or(0));
}

void F1::send(F1Packet packet, const Moment& moment, std::optional<std::uint64_t> session) {
    namespace h = telemetry::f1::header;
    constexpr double rate = 60;
    constexpr int nobody = 255;
    WrittenFields header = packet.fields();
    header.set(h::session, session.value_or(session_));
    header.set(h::session_time, as_float(moment.time));
    header.set(h::frame, static_cast<std::uint32_t>(std::lround(moment.time * rate)));
    header.set(f1_only::header::overall_frame, packets_++);
    header.set(h::player, static_cast<std::uint8_t>(moment.is_watched ? nobody : moment.player));
    socket_.send({.port = port_}, packet.bytes);
}

void F1::send_event(const Moment& moment, std::string_view code) {
    F1Packet packet(f1_only::event, format_);
    packet.fields().set(telemetry::Utf8Text{telemetry::f1::header::size, code.size() + 1}, code);
    send(std::move(packet), moment);
}

void F1::publish(const Moment& driven, Screen screen) {
    Moment moment = driven.with_z_down();
    for (const int car : penalized_) moment.cars.at(static_cast<std::size_t>(car)).penalty = Penalty::seconds;
    const Screen before = std::exchange(screen_, screen);
    if (screen == Screen::menu && before == Screen::driving) leave_car(moment);
    if (screen != Screen::driving) return;
    follow_time(moment);
    if (is_over_) return;
    const CarState* player = player_of(moment);
    if (home_at_ && moment.time >= *home_at_ + 0.1) return end_session(moment);
    if (player && !home_at_ && moment.is_over && (player->has_finished || player->stage == Stage::garage))
        home_at_ = moment.time;
    send_packets(moment);
    time_ = moment.time;
}

void F1::follow_time(const Moment& moment) {
    driven_.resize(moment.cars.size());
    if (moment.time < time_) {
        send_event(moment, "FLBK");
        home_at_.reset();
        is_over_ = false;
    }
    for (std::size_t i = 0; i < moment.cars.size(); ++i) {
        const CarState& car = moment.cars[i];
        const auto laps = static_cast<std::size_t>(std::max(car.completed_laps, 0));
        if (driven_[i].size() != laps)
            driven_[i].resize(laps, {car.last_lap.value_or(0), car.last_lap_sectors, car.position});
    }
}

F1Packet F1::session_packet(const Moment& moment) const {
    namespace s = telemetry::f1::session;
    namespace only = f1_only::session;
    constexpr std::array<std::uint8_t, 3> types{1, 5, 15};
    constexpr std::uint8_t time_trial = 18, spa_of_the_game = 10, formation_lap = 3;
    const bool is_race = moment.kind == Kind::race;
    F1Packet packet(PacketId::session, format_);
    WrittenFields fields = packet.fields();
    const double length = circuit().length();
    // Light rain, heavy rain, a storm
    fields.set(s::weather, static_cast<std::uint8_t>(
                               moment.choices.rain > 0 ? 2 + std::ceil(moment.choices.rain / 2) : 0));
    fields.set(s::track_temp, 30);
    fields.set(s::air_temp, 22);
    fields.set(s::laps, static_cast<std::uint8_t>(is_race ? moment.laps : 1));
    fields.set(s::track_length, static_cast<std::uint16_t>(length));
    fields.set(s::type, moment.is_time_trial ? time_trial : types[static_cast<std::size_t>(moment.kind)]);
    fields.set(s::track, spa_of_the_game);
    fields.set(s::time_left, static_cast<std::uint16_t>(std::min(time_left(moment), 65'535.0)));
    fields.set(s::is_watched, moment.is_watched);
    fields.set(s::watched_car, static_cast<std::uint8_t>(moment.player));
    fields.set(s::duration, is_race ? 7'200 : 1'080);
    fields.set(only::pit_speed, 80);
    fields.set(only::marshal_zones, 19);
    fields.set(only::second_sector, as_float(length / 3));
    fields.set(only::third_sector, as_float(length * 2 / 3));
    constexpr std::uint8_t full = 1, virtual_one = 2;
    if (moment.caution != Caution::none)
        fields.set(s::safety_car, moment.caution == Caution::virtual_car ? virtual_one : full);
    const CarState* player = player_of(moment);
    if (player && player->stage == Stage::formation) fields.set(s::safety_car, formation_lap);
    return packet;
}

void F1::send_packets(const Moment& moment) {
    const auto is_due = [&](double every) {
        return std::floor(moment.time / every) != std::floor(time_ / every);
    };
    if (time_ < 0) send_event(moment, "SSTA");
    if (moment.has_started && time_ >= 0 && time_ < moment.started_at) send_event(moment, "LGOT");
    if (is_due(0.5)) send(session_packet(moment), moment);
    send_cars(moment, is_due(0.1), is_due(5));
    if (const CarState* player = player_of(moment)) send(f1_motion_ex(*player, format_), moment);
    if (is_due(0.05)) send_history(moment);
}

void F1::send_cars(const Moment& moment, bool damage, bool now_and_then) {
    const std::size_t count = std::min(moment.cars.size(), in(format_, telemetry::f1::cars_of_format));
    const auto each = [&](auto id, auto write) {
        F1Packet packet(id, format_);
        for (std::size_t i = 0; i < count; ++i) write(packet, i);
        send(std::move(packet), moment);
    };
    if (now_and_then) {
        each(PacketId::participants, [&](auto& to, auto i) { write_f1_participant(to, i, moment); });
        each(f1_only::setups, [&](auto& to, auto i) { write_f1_setup(to, i, moment.cars[i]); });
        if (format_ != F1Packet::Format::f1_24) send(f1_lap_positions(driven_, format_), moment);
    }
    each(PacketId::motion, [&](auto& to, auto i) { write_f1_motion(to, i, moment.cars[i]); });
    each(PacketId::lap_data, [&](auto& to, auto i) { write_f1_lap(to, i, moment); });
    each(PacketId::car_telemetry, [&](auto& to, auto i) { write_f1_telemetry(to, i, moment.cars[i]); });
    each(PacketId::car_status, [&](auto& to, auto i) { write_f1_status(to, i, moment); });
    if (!damage) return;
    each(PacketId::car_damage, [&](auto& to, auto i) {
        write_f1_damage(to, i, moment.cars[i], crashed_.contains(static_cast<int>(i)));
    });
}

// Of one car after the other
void F1::send_history(const Moment& moment) {
    if (driven_.empty()) return;
    const std::size_t car = packets_ % driven_.size();
    send(f1_history(car, driven_[car], moment, format_), moment);
    F1Packet tyres(f1_only::tyre_sets, format_);
    tyres.fields().set(telemetry::Field<std::uint8_t>{telemetry::f1::header::size},
                       static_cast<std::uint8_t>(car));
    send(std::move(tyres), moment);
}

// All that comes behind the player's last line
void F1::end_session(const Moment& moment) {
    constexpr std::uint64_t no_session = 0;
    const auto player = static_cast<std::size_t>(moment.player);
    send(f1_history(player, driven_[player], moment, format_), moment, no_session);
    send_event(moment, "SEND");
    F1Packet session = session_packet(moment);
    session.fields().set(f1_only::session::is_paused, 1);
    send(std::move(session), moment);
    F1Packet result(PacketId::final_classification, format_);
    const std::size_t count = std::min(moment.cars.size(), in(format_, telemetry::f1::cars_of_format));
    result.fields().set(f1_only::cars, static_cast<std::uint8_t>(count));
    for (std::size_t i = 0; i < count; ++i) write_f1_result(result, i, moment);
    send(std::move(result), moment);
    is_over_ = true;
}

void F1::leave_car(const Moment& moment) {
    constexpr std::uint64_t no_session = 0;
    for (int i = 0; i < 3; ++i) send(session_packet(moment), moment, no_session);
}

std::unique_ptr<Game> f1(const Outlets& outlets) {
    constexpr std::uint16_t usual_port = 20'777;
    return std::make_unique<F1>(outlets.port ? outlets.port : usual_port);
}

}
