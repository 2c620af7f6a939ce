#pragma once
#include <filesystem>
#include <optional>

// Where the Steams below this home have installed a game. Nothing is remembered between calls.
namespace performance {

// By the game's manifest
[[nodiscard]] std::optional<std::filesystem::path> find_ac_install(const std::filesystem::path& home);
[[nodiscard]] std::optional<std::filesystem::path> find_lmu_install(const std::filesystem::path& home);

// To write into: only a folder that holds the game's program, with or without a manifest.
[[nodiscard]] std::optional<std::filesystem::path> find_lmu_game_folder(const std::filesystem::path& home);

}
