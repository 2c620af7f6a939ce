#pragma once
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>

// The game publishes numbers for its cars, classes and teams, and ships their names in a file.
namespace telemetry::raceroom {

struct Names {
    using ById = std::map<std::string, std::string>;
    ById cars, classes, teams;

    [[nodiscard]] std::optional<std::string> car_name(std::int32_t id) const;
    [[nodiscard]] std::optional<std::string> team_name(std::int32_t id) const;
    [[nodiscard]] std::string class_name(std::int32_t id) const;  // "Class 9999" when it is not known
};

// The few of assets/raceroom/r3e_lookup.json
[[nodiscard]] Names built_in_names();
// Those, and the names of the game that is installed in this folder. Not for the loop: the file has
// megabytes.
[[nodiscard]] Names names_of_game(const std::filesystem::path& folder);
[[nodiscard]] Names names_of_installed_game();

[[nodiscard]] std::string tyre_compound_name(std::int32_t subtype, std::int32_t type);  // may be empty

}
