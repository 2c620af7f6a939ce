#pragma once
#include <filesystem>
#include <string_view>
#include <vector>

namespace platform {

// The folders in which the user's Steam keeps games: its own, then those that it lists, in the order of its
// list. Empty: no Steam below this home.
[[nodiscard]] std::vector<std::filesystem::path> steam_libraries(const std::filesystem::path& home);

// Where Steam has installed the game whose folder is called so ("assettocorsa"). More than one when a library
// was moved by hand.
[[nodiscard]] std::vector<std::filesystem::path> steam_game_folders(const std::filesystem::path& home,
                                                                    std::string_view folder_name);

}
