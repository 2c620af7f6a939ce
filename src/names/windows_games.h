#pragma once
#include "names/games.h"

#include <array>
#include <optional>
#include <string_view>

namespace names {

// A simulator that publishes its telemetry in named blocks of memory. Places that are not needed stay empty.
struct WindowsGame {
    GameKind kind;
    std::string_view steam_id;
    std::array<std::string_view, 3> programs;  // in lower case; a * stands for any text
    std::array<std::string_view, 3> blocks;
};

inline constexpr std::array<WindowsGame, 7> windows_games{{
    {GameKind::ACC,
     "805550",
     {"ac2-win64-shipping.exe", "acc.exe"},
     {"acpmf_graphics", "acpmf_physics", "acpmf_static"}},
    {GameKind::AC,
     "244210",
     {"acs.exe", "acs_x86.exe", "ac.exe"},
     {"acpmf_graphics", "acpmf_physics", "acpmf_static"}},
    {GameKind::ACEvo,
     "3058630",
     {"assettocorsaevo*.exe"},
     {"acevo_pmf_graphics", "acevo_pmf_physics", "acevo_pmf_static"}},
    {GameKind::LMU,
     "2399420",
     {"le mans ultimate.exe"},
     {"$rFactor2SMMP_Telemetry$", "$rFactor2SMMP_Scoring$", "$rFactor2SMMP_Graphics$"}},
    {GameKind::IRacing, "266410", {"iracingsim*.exe"}, {"IRSDKMemMapFileName"}},
    {GameKind::AMS2, "1066890", {"ams2*.exe"}, {"$pcars2$"}},
    {GameKind::RaceRoom, "211500", {"rrre64.exe", "rrre.exe"}, {"$R3E"}},
}};

// Null for those that send their telemetry over the network.
[[nodiscard]] const WindowsGame* windows_game(GameKind kind);

// Which of them a program's file name belongs to, in any letter case.
[[nodiscard]] std::optional<GameKind> game_of_program(std::string_view file_name);

}
