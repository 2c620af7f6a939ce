#pragma once
#include "drive.h"
#include "f1_packet.h"

// What the F1 games send of each car.
namespace simulator {

struct F1Lap {
    double time = 0;                  // s
    std::array<double, 3> sectors{};  // s
    int position = 0;                 // at its end
};

void write_f1_motion(F1Packet& packet, std::size_t index, const CarState& car);
void write_f1_lap(F1Packet& packet, std::size_t index, const Moment& moment);
void write_f1_participant(F1Packet& packet, std::size_t index, const Moment& moment);
void write_f1_setup(F1Packet& packet, std::size_t index, const CarState& car);
void write_f1_telemetry(F1Packet& packet, std::size_t index, const CarState& car);
void write_f1_status(F1Packet& packet, std::size_t index, const Moment& moment);
void write_f1_damage(F1Packet& packet, std::size_t index, const CarState& car, bool has_crashed);
void write_f1_result(F1Packet& packet, std::size_t index, const Moment& moment);

// Those of one car, the newest lap last
[[nodiscard]] F1Packet f1_history(std::size_t index, std::span<const F1Lap> laps, const Moment& moment,
                                  F1Packet::Format format);
[[nodiscard]] F1Packet f1_lap_positions(std::span<const std::vector<F1Lap>> driven, F1Packet::Format format);
// Of the player's car alone
[[nodiscard]] F1Packet f1_motion_ex(const CarState& car, F1Packet::Format format);

}
