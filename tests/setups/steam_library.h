#pragma once
#include "names/windows_games.h"

#include <filesystem>
#include <span>

namespace setups {

// A Steam library in which each game has been started once.
inline void make_steam_library(const std::filesystem::path& home) {
    const auto steam = home / ".steam/steam/steamapps";
    std::filesystem::create_directories(steam / "common/Le Mans Ultimate");
    for (const names::Game& game : std::span(names::games).first(5))
        for (const char* name : {"Documents", "Saved Games"})
            std::filesystem::create_directories(steam / "compatdata"
                                                / names::windows_game(game.kind)->steam_id
                                                / "pfx/drive_c/users/steamuser" / name);
}

}
