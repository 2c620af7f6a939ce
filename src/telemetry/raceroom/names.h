#pragma once
#include <cstdint>
#include <optional>
#include <string>

// The game publishes numbers for its cars, classes and teams. The names stand in
// assets/raceroom/r3e_lookup.json.
namespace telemetry::raceroom {

[[nodiscard]] std::optional<std::string> car_name(std::int32_t id);
[[nodiscard]] std::optional<std::string> team_name(std::int32_t id);
[[nodiscard]] std::string class_name(std::int32_t id);  // "Class 9999" when it is not known
[[nodiscard]] std::string tyre_compound_name(std::int32_t subtype, std::int32_t type);  // may be empty

}
