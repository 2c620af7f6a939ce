#pragma once
#include "base/result.h"

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

namespace platform {

// The folder of each Steam below this home: the distribution's, the Flatpak, the Snap.
[[nodiscard]] std::vector<std::filesystem::path> steam_folders(const std::filesystem::path& home);
// The first of them. None: no Steam below this home.
[[nodiscard]] std::optional<std::filesystem::path> steam_folder(const std::filesystem::path& home);

// Where Steam writes down in which folders it keeps games, and those folders in the order of that list. Its
// own is usually one of them.
[[nodiscard]] std::filesystem::path steam_library_list(const std::filesystem::path& steam);
[[nodiscard]] Result<std::vector<std::filesystem::path>> listed_steam_libraries(
    const std::filesystem::path& steam);

// The folders in which the user's Steams keep games: of each its own, then those that it lists, in the order
// of its list. Empty: no Steam below this home.
[[nodiscard]] std::vector<std::filesystem::path> steam_libraries(const std::filesystem::path& home);

// Where Steam has installed the game whose folder is called so ("assettocorsa"). More than one when a library
// was moved by hand.
[[nodiscard]] std::vector<std::filesystem::path> steam_game_folders(const std::filesystem::path& home,
                                                                    std::string_view folder_name);

// The folder that a game's manifest names, unless that is a link that leads out of the library.
[[nodiscard]] std::optional<std::filesystem::path> manifest_game_folder(const std::filesystem::path& library,
                                                                        std::string_view installdir);

}
