#pragma once
#include "names/windows_games.h"

#include <filesystem>

namespace setups {

// A Steam library in which each game that gets setup files has been started once.
inline void make_steam_library(const std::filesystem::path& home) {
    const auto steam = home / ".steam/steam/steamapps";
    std::filesystem::create_directories(steam / "common/Le Mans Ultimate");
    for (const names::Game& game : names::games) {
        if (!names::is_setup_export_game(game.kind)) continue;
        for (const char* name : {"Documents", "Saved Games"})
            std::filesystem::create_directories(steam / "compatdata"
                                                / names::windows_game(game.kind)->steam_id
                                                / "pfx/drive_c/users/steamuser" / name);
    }
}

}
