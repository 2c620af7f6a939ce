#pragma once
#include "base/record/describe.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace names {

// The nine simulators. The numbers are stored and sent.
enum class GameKind : std::uint8_t { ACC, AC, ACEvo, RaceRoom, LMU, IRacing, F1, AMS2, Forza };
constexpr auto description(Of<GameKind>) {
    return enumeration("GameKind", "ACC", "AC", "ACEvo", "RaceRoom", "LMU", "IRacing", "F1", "AMS2", "Forza");
}

// What a game's telemetry can fill.
struct GameCapabilities {
    bool weather, wheel_slip, pit_weather, endurance_timer, standings;
};

// Where a map, seen from above with x to the right, has to draw the game's z. The other way it is a mirror
// image, and a car on the right is shown on the left.
enum class MapZ : std::uint8_t { up, down };

struct Game {
    GameKind kind;
    std::string_view id;            // in settings, events and the database
    std::string_view display_name;  // in messages
    GameCapabilities can;
    MapZ map_z = MapZ::up;
};

inline constexpr std::array<Game, 9> games{{
    {GameKind::ACC, "acc", "Assetto Corsa Competizione", {true, true, true, true, true}, MapZ::down},
    {GameKind::AC, "ac", "Assetto Corsa", {false, true, true, true, true}, MapZ::down},
    {GameKind::ACEvo, "ac_evo", "Assetto Corsa EVO", {false, true, false, false, false}, MapZ::down},
    {GameKind::RaceRoom, "raceroom", "RaceRoom Racing Experience", {false, true, false, false, true}},
    {GameKind::LMU, "lmu", "Le Mans Ultimate", {true, true, false, false, true}},
    {GameKind::IRacing, "iracing", "iRacing", {true, false, false, false, true}},
    {GameKind::F1, "f1", "F1", {true, true, false, false, true}, MapZ::down},
    {GameKind::AMS2, "ams2", "Automobilista 2", {true, true, false, false, true}},
    {GameKind::Forza, "forza", "Forza Durevarudu", {false, true, false, false, false}},
}};

constexpr const Game& game(GameKind kind) { return games[static_cast<std::size_t>(kind)]; }

// Letter case matters.
constexpr std::optional<GameKind> game_id_from_str(std::string_view id) {
    for (const Game& each : games)
        if (each.id == id) return each.kind;
    return std::nullopt;
}

// Whether the program writes setup files for it. The id is that of a stored session: old ones have none, or
// spell it differently.
constexpr bool is_setup_export_game(std::string_view id) {
    for (const std::string_view each : {"", "acc", "ac", "ac_evo", "acevo", "lmu", "raceroom", "r3e"})
        if (each == id) return true;
    return false;
}
constexpr bool is_setup_export_game(GameKind kind) { return is_setup_export_game(game(kind).id); }

}
