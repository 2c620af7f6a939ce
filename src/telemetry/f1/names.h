#pragma once
#include <cstdint>
#include <string>

// What the game calls its tracks, teams and tyres, by the numbers that it sends.
namespace telemetry::f1 {

[[nodiscard]] std::string track_name(std::uint8_t id);
[[nodiscard]] std::string team_name(std::uint16_t id);
// Stored laps and bests are found by this text, so it stays when a team is renamed.
[[nodiscard]] std::string player_car_name(std::uint16_t team);
[[nodiscard]] std::string car_name(std::uint16_t team);
[[nodiscard]] std::string compound_name(std::uint8_t visual_compound);  // empty when it has none

}
