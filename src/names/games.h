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
    bool weather = false, wheel_slip = false, pit_weather = false, standings = false;
    bool endurance_timer = true;  // how long the session still goes
    bool live_tyres = true;       // how warm they are on the track, and not only in the pits
    bool cars_around = true;      // where they are beside the driver's
    bool slides = true;           // of which end, and how far
    bool sectors = true, damage = true;
    bool penalties = true;  // and not only a disqualification
    bool litres = true;     // in the tank, and not only how full it is
    bool safety_car = true;
    bool session_kinds = true;  // practice, qualifying or race
};

// Where a map, seen from above with x to the right, has to draw the game's z. The other way it is a mirror
// image, and a car on the right is shown on the left.
enum class MapZ : std::uint8_t { up, down };

// How the coach goes easy on the computer beside the game.
struct CoachLoad {
    std::uint32_t spacing = 1;  // his costly work is done so much rarer
    bool may_pause = false;     // frames that go on coming late say that the computer is too slow for both
};

struct Game {
    GameKind kind;
    std::string_view id;            // in settings, events and the database
    std::string_view display_name;  // in messages
    GameCapabilities can;
    float slip_limit = 1;  // what it tells of a wheel that spins or locks
    MapZ map_z = MapZ::up;
    CoachLoad coach = {};
    // Its circuits come from many hands: the laps of one may begin anywhere, whatever its name.
    bool has_made_up_tracks = false;
    bool layouts_differ = true;  // in their corners
};

// Where slip is a share of the road's speed. Other games tell it as a share of the grip.
inline constexpr float slip_by_road_speed = 0.14F;

inline constexpr std::array<Game, 9> games{{
    {.kind = GameKind::ACC,
     .id = "acc",
     .display_name = "Assetto Corsa Competizione",
     .can = {.weather = true, .wheel_slip = true, .pit_weather = true, .standings = true},
     .map_z = MapZ::down,
     .coach = {.may_pause = true},
     .layouts_differ = false},
    {.kind = GameKind::AC,
     .id = "ac",
     .display_name = "Assetto Corsa",
     .can = {.wheel_slip = true, .pit_weather = true, .cars_around = false},
     .map_z = MapZ::down,
     .has_made_up_tracks = true},
    {.kind = GameKind::ACEvo,
     .id = "ac_evo",
     .display_name = "Assetto Corsa EVO",
     .can = {.wheel_slip = true, .penalties = false},
     .map_z = MapZ::down},
    {.kind = GameKind::RaceRoom,
     .id = "raceroom",
     .display_name = "RaceRoom Racing Experience",
     .can = {.wheel_slip = true, .standings = true, .slides = false, .safety_car = false},
     .slip_limit = slip_by_road_speed},
    {.kind = GameKind::LMU,
     .id = "lmu",
     .display_name = "Le Mans Ultimate",
     .can = {.weather = true, .wheel_slip = true, .standings = true},
     .slip_limit = slip_by_road_speed},
    {.kind = GameKind::IRacing,
     .id = "iracing",
     .display_name = "iRacing",
     .can = {.weather = true, .standings = true, .live_tyres = false, .cars_around = false, .slides = false},
     .coach = {.spacing = 2}},
    {.kind = GameKind::F1,
     .id = "f1",
     .display_name = "F1",
     .can = {.weather = true, .wheel_slip = true, .standings = true},
     .slip_limit = slip_by_road_speed,
     .map_z = MapZ::down},
    {.kind = GameKind::AMS2,
     .id = "ams2",
     .display_name = "Automobilista 2",
     .can = {.weather = true, .wheel_slip = true, .standings = true},
     .slip_limit = slip_by_road_speed},
    {.kind = GameKind::Forza,
     .id = "forza",
     .display_name = "Forza Motorsport",
     .can = {.wheel_slip = true,
             .endurance_timer = false,
             .cars_around = false,
             .sectors = false,
             .damage = false,
             .penalties = false,
             .litres = false,
             .session_kinds = false}},
}};

constexpr const Game& game(GameKind kind) { return row_for(games, kind); }

// Null: no game has it. Letter case matters.
constexpr const Game* game_with_id(std::string_view id) {
    for (const Game& each : games)
        if (each.id == id) return &each;
    return nullptr;
}
constexpr std::optional<GameKind> game_id_from_str(std::string_view id) {
    const Game* game = game_with_id(id);
    return game ? std::optional(game->kind) : std::nullopt;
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
