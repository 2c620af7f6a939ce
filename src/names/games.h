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

struct Game {
    GameKind kind;
    std::string_view id;            // in settings, events and the database
    std::string_view display_name;  // in messages
    GameCapabilities can;
};

inline constexpr std::array<Game, 9> games{{
    {GameKind::ACC, "acc", "Assetto Corsa Competizione", {true, true, true, true, true}},
    {GameKind::AC, "ac", "Assetto Corsa", {false, true, true, true, true}},
    {GameKind::ACEvo, "ac_evo", "Assetto Corsa EVO", {false, true, false, false, false}},
    {GameKind::RaceRoom, "raceroom", "RaceRoom Racing Experience", {false, true, false, false, true}},
    {GameKind::LMU, "lmu", "Le Mans Ultimate", {true, true, false, false, true}},
    {GameKind::IRacing, "iracing", "iRacing", {true, false, false, false, true}},
    {GameKind::F1, "f1", "F1", {true, true, false, false, true}},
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

}
