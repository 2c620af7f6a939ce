#include "telemetry/f1/standings.h"

#include "telemetry/f1/names.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::f1 {
namespace {

namespace l = lap_data;

float track_length(const Packets& packets) { return packets.of(PacketId::session)[session::track_length]; }

// Laps and the part of the current one
std::optional<float> progress(const Entry& lap, float length) {
    if (length <= 0) return std::nullopt;
    return static_cast<float>(lap[l::lap]) + std::clamp(lap[l::distance] / length, 0.0F, 1.0F);
}

std::optional<float> leaders_progress(const Packets& packets) {
    for (std::size_t i = 0; i < packets.cars(); ++i)
        if (const Entry lap = packets.car(PacketId::lap_data, i); lap[l::position] == 1)
            return progress(lap, track_length(packets));
    return std::nullopt;
}

bool takes_part(const Entry& lap) {
    constexpr std::uint8_t active = 2, finished = 3;
    return lap[l::result] == active || lap[l::result] == finished;
}

CarLocation location_of(std::uint8_t pit_status) {
    if (pit_status == 1) return CarLocation::PitEntry;
    return pit_status == 2 ? CarLocation::InPitBox : CarLocation::OnTrack;
}

void fill_names(OpponentData& car, const Packets& packets, std::size_t index) {
    if (packets.has(PacketId::participants)) {
        const Entry participant = packets.car(PacketId::participants, index);
        car.name = participant[participants::name];
        car.car_number = std::to_string(participant[participants::number]);
        car.team_name = team_name(team_of(participant));
        car.car_model = car_name(team_of(participant));
    }
    if (car.name.empty()) car.name = fmt::format("Driver {}", index + 1);
}

// Seconds that the car is ahead of the player on the same lap
std::optional<float> gap_to_player(const Packets& packets, std::size_t index) {
    const auto entries = [&](std::size_t car) {
        return std::pair(packets.car(PacketId::lap_data, car), packets.car(PacketId::car_telemetry, car));
    };
    const auto [lap, car] = entries(index);
    const auto [player_lap, player_car] = entries(packets.player());
    const float speed = static_cast<float>(car[car_telemetry::speed] + player_car[car_telemetry::speed]) / 2;
    if (lap[l::lap] != player_lap[l::lap] || speed <= 0) return std::nullopt;
    return (lap[l::distance] - player_lap[l::distance]) / (speed / kmh_of_ms);
}

OpponentData opponent(const Packets& packets, std::size_t index, std::optional<float> leader) {
    constexpr float usual_length = 5000;
    const Entry lap = packets.car(PacketId::lap_data, index);
    const float length = packets.has(PacketId::session) ? track_length(packets) : usual_length;
    OpponentData car{.id = static_cast<std::int32_t>(index),
                     .lap_number = lap[l::lap],
                     .lap_distance = length > 0 ? lap[l::distance] / length : 0,
                     .is_active = true,
                     .race_position = lap[l::position],
                     .speed = packets.car(PacketId::car_telemetry, index)[car_telemetry::speed],
                     .last_lap_time_ms = within_32_bits(lap[l::last_lap]),
                     .current_lap_time_ms = within_32_bits(lap[l::lap_time]),
                     .delta_to_leader_ms = milliseconds(lap, l::to_leader),
                     .pit_status = location_of(lap[l::pit_status]),
                     .pit_stops = lap[l::pit_stops],
                     .current_sector = lap[l::sector],
                     .gap_to_front_ms = milliseconds(lap, l::to_front),
                     .penalties_seconds = lap[l::penalties],
                     .lap_valid = lap[l::is_invalid] == 0,
                     .incidents = lap[l::warnings],
                     .gap_to_player_seconds = gap_to_player(packets, index)};
    if (leader)
        car.laps_behind_leader =
            static_cast<std::int32_t>(std::max(std::floor(*leader - *progress(lap, length)), 0.0F));
    if (packets.has(PacketId::motion)) {
        const Entry moving = packets.car(PacketId::motion, index);
        car.world_position = moving[motion::position];
        car.heading = moving[motion::yaw];
    }
    const std::string compound =
        compound_name(packets.car(PacketId::car_status, index)[car_status::visual_compound]);
    if (!compound.empty()) car.tyre_compound_name = compound;
    fill_names(car, packets, index);
    return car;
}

std::optional<float> seconds_when_positive(std::int32_t ms) {
    return ms > 0 ? std::optional(static_cast<float>(ms) / 1000) : std::nullopt;
}

}

std::uint8_t team_of(const Entry& participant) {
    if (!participant.is_f1_26()) return participant[participants::team];
    return static_cast<std::uint8_t>(std::min<std::uint16_t>(participant[participants::wide_team], 255));
}

std::int32_t milliseconds(const Entry& laps, const lap_data::SplitTime& time) {
    return laps[time.minutes] * 60'000 + laps[time.ms];
}

SessionOpponents standings(const Packets& packets) {
    SessionOpponents standings;
    const std::optional<float> leader = leaders_progress(packets);
    for (std::size_t i = 0; i < packets.cars(); ++i)
        if (i != packets.player() && takes_part(packets.car(PacketId::lap_data, i)))
            standings.opponents.push_back(opponent(packets, i, leader));
    const Entry lap = packets.car(PacketId::lap_data, packets.player());
    standings.focused_car_id = static_cast<std::int32_t>(packets.player());
    standings.player_position = lap[l::position];
    standings.total_cars = static_cast<std::int32_t>(standings.opponents.size()) + 1;
    if (packets.has(PacketId::participants)) {
        const Entry player = packets.car(PacketId::participants, packets.player());
        standings.player_name = player[participants::name];
        standings.player_car_number = std::to_string(player[participants::number]);
    }

    standings.gap_to_ahead = seconds_when_positive(milliseconds(lap, l::to_front));
    const auto behind = std::ranges::find(standings.opponents, std::optional(standings.player_position + 1),
                                          &OpponentData::race_position);
    if (behind != standings.opponents.end())
        standings.gap_to_behind = seconds_when_positive(*behind->gap_to_front_ms);
    if (standings.player_position == 1)
        standings.gap_to_leader = 0;
    else if (standings.player_position > 1)
        standings.gap_to_leader = seconds_when_positive(milliseconds(lap, l::to_leader));
    return standings;
}

}
