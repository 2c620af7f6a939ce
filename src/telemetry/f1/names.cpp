/*
 * Turns the numbers in the game's packets into text by looking them up in constant tables. The
 * three lookups of a team number try the seasons' tables first, where the distance from a season's
 * first number picks the team, and then a flat table searched by number. They differ in the table
 * that they fall back on and the column that they take, so one number can give three texts: 6 is
 * RB as a team, Alpha Tauri as the player's car and RB F1 as a car. Nothing here keeps state
 * between calls.
 */
#include "telemetry/f1/names.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

namespace telemetry::f1 {
namespace {

// The index is the track's number, so entries must keep their places. With 33 of them the last
// number is 32, Losail.
constexpr std::array<std::string_view, 33> tracks{"Melbourne",
                                                  "Paul Ricard",
                                                  "Shanghai",
                                                  "Sakhir (Bahrain)",
                                                  "Catalunya",
                                                  "Monaco",
                                                  "Montreal",
                                                  "Silverstone",
                                                  "Hockenheim",
                                                  "Hungaroring",
                                                  "Spa",
                                                  "Monza",
                                                  "Singapore",
                                                  "Suzuka",
                                                  "Abu Dhabi",
                                                  "Texas",
                                                  "Brazil",
                                                  "Austria",
                                                  "Sochi",
                                                  "Mexico",
                                                  "Baku (Azerbaijan)",
                                                  "Sakhir Short",
                                                  "Silverstone Short",
                                                  "Texas Short",
                                                  "Suzuka Short",
                                                  "Hanoi",
                                                  "Zandvoort",
                                                  "Imola",
                                                  "Portimão",
                                                  "Jeddah",
                                                  "Miami",
                                                  "Las Vegas",
                                                  "Losail"};

struct Team {
    std::uint16_t id;
    std::string_view name, car;
};
// Searched by number and not indexed, because the numbers jump from 9 to 85 and from 94 to 255.
constexpr std::array<Team, 21> teams{{
    {0, "Mercedes", "Mercedes F1"},
    {1, "Ferrari", "Ferrari F1"},
    {2, "Red Bull Racing", "Red Bull F1"},
    {3, "Williams", "Williams F1"},
    {4, "Aston Martin", "Aston Martin F1"},
    {5, "Alpine", "Alpine F1"},
    {6, "Alpha Tauri", "RB F1"},
    {7, "Haas", "Haas F1"},
    {8, "McLaren", "McLaren F1"},
    {9, "Alfa Romeo", "Sauber F1"},
    {85, "Mercedes 2020", "Mercedes 2020"},
    {86, "Ferrari 2020", "Ferrari 2020"},
    {87, "Red Bull 2020", "Red Bull 2020"},
    {88, "Williams 2020", "Williams 2020"},
    {89, "Racing Point 2020", "Racing Point 2020"},
    {90, "Renault 2020", "Renault 2020"},
    {91, "Alpha Tauri 2020", "Alpha Tauri 2020"},
    {92, "Haas 2020", "Haas 2020"},
    {93, "McLaren 2020", "McLaren 2020"},
    {94, "Alfa Romeo 2020", "Alfa Romeo 2020"},
    {255, "My Team", "My Team"},
}};

// Read by team_name alone, ahead of teams, so a new display name goes here and leaves the text of
// player_car_name untouched.
struct Renamed {
    std::uint16_t id;
    std::string_view name;
};
// 41 and 104 are missing from teams, so player_car_name gives Team 41 where team_name gives F1
// Generic.
constexpr std::array<Renamed, 4> teams_today{
    {{6, "RB"}, {9, "Sauber"}, {41, "F1 Generic"}, {104, "F1 Custom Team"}}};

// The cars of one season, whose numbers follow each other. A season has cars of its own, and so its own
// bests.
constexpr std::array<std::string_view, 11> f1_2024{
    "Mercedes", "Ferrari", "Red Bull Racing", "Williams", "Aston Martin", "Alpine",
    "RB",       "Haas",    "McLaren",         "Sauber"};
constexpr std::array<std::string_view, 11> f1_2026{
    "Mercedes", "Ferrari", "Red Bull Racing", "Williams", "Aston Martin", "Alpine",
    "RB",       "Haas",    "McLaren",         "Audi",     "Cadillac"};
constexpr std::array<std::string_view, 11> f2_2023{"ART",     "Campos",         "Carlin",  "PHM",
                                                   "DAMS",    "Hitech",         "MP",      "Prema",
                                                   "Trident", "Van Amersfoort", "Virtuosi"};
constexpr std::array<std::string_view, 11> f2{
    "ART", "Campos", "Rodin", "AIX", "DAMS", "Hitech", "MP", "Prema", "Trident", "Van Amersfoort", "Invicta"};
// Refers to its array instead of holding it, which lets f2 and f1_2026 each serve two seasons. The
// arrays are constants of the namespace and so outlive the table.
struct Season {
    std::uint16_t first_id;
    std::string_view name;
    const std::array<std::string_view, 11>& teams;
};
// The ranges must not overlap, as the first match wins. Each spans 11 numbers: F2 2025 takes 465
// to 475, and 476 already begins the next.
constexpr std::array<Season, 6> seasons{{{143, "F2 2023", f2_2023},
                                         {158, "F2 2024", f2},
                                         {185, "2024", f1_2024},
                                         {220, "2026", f1_2026},  // as the format of 2025 sends them
                                         {465, "F2 2025", f2},
                                         {476, "2026", f1_2026}}};

struct SeasonsTeam {
    std::string_view name, season;
    // The season keeps teams that recur apart: 185 gives Mercedes 2024 and 220 gives Mercedes
    // 2026. 476 gives Mercedes 2026 as well, so that car has one text under both numbers.
    [[nodiscard]] std::string car() const { return fmt::format("{} {}", name, season); }
};
// Finds the season whose 11 numbers include the id. 193 lies 8 behind 185, which makes it McLaren
// of 2024. The test for an empty name matters for 195: f1_2024 has ten names in an array of 11,
// and its unfilled last place must count as no team. Both bounds are tested before the subscript,
// which would otherwise reach outside the array.
std::optional<SeasonsTeam> of_a_season(std::uint16_t id) {
    for (const auto& [first_id, name, teams] : seasons)
        if (id >= first_id && id < first_id + teams.size() && !teams[id - first_id].empty())
            return SeasonsTeam{teams[id - first_id], name};
    return std::nullopt;
}

// The reversed tracks take 39 to 41. The gap from 33 to 38 reads as Unknown.
constexpr std::size_t first_reversed = 39;
constexpr std::array<std::string_view, 3> reversed_tracks{"Silverstone (Reverse)", "Austria (Reverse)",
                                                          "Zandvoort (Reverse)"};

struct Compound {
    std::uint8_t id;
    std::string_view name;
};
// Several numbers share a text, so it cannot be turned back into a number: 8, 10 and 15 are all
// Wet.
constexpr std::array<Compound, 12> compounds{{{7, "Inter"},
                                              {8, "Wet"},
                                              {9, "Dry"},  // old cars
                                              {10, "Wet"},
                                              {15, "Wet"},  // F2
                                              {16, "Soft"},
                                              {17, "Medium"},
                                              {18, "Hard"},
                                              {19, "Super Soft"},  // F2
                                              {20, "Soft"},
                                              {21, "Medium"},
                                              {22, "Hard"}}};

}

std::string track_name(std::uint8_t id) {
    constexpr std::uint8_t madrid = 42;
    if (id < tracks.size()) return std::string(tracks[id]);
    if (id == madrid) return "Madrid";
    // The lower bound also keeps the subtraction below from wrapping around. 40 lies 1 behind 39
    // and gives Austria (Reverse).
    const bool is_reversed = id >= first_reversed && id < first_reversed + reversed_tracks.size();
    return std::string(is_reversed ? reversed_tracks[id - first_reversed] : "Unknown");
}

// Leaves out the season: 193 is McLaren here but McLaren 2024 in player_car_name. Falling back on
// that function also covers unknown numbers, so 300 becomes Team 300.
std::string team_name(std::uint16_t id) {
    if (const auto team = of_a_season(id)) return std::string(team->name);
    const auto* team = std::ranges::find(teams_today, id, &Renamed::id);
    return team == teams_today.end() ? player_car_name(id) : std::string(team->name);
}

std::string player_car_name(std::uint16_t id) {
    if (const auto team = of_a_season(id)) return team->car();
    const auto* team = std::ranges::find(teams, id, &Team::id);
    return team == teams.end() ? fmt::format("Team {}", id) : std::string(team->name);
}

// Agrees with player_car_name for the numbers of a season. Otherwise it takes the other column of
// teams, and an unknown 300 becomes Car 300.
std::string car_name(std::uint16_t id) {
    if (const auto team = of_a_season(id)) return team->car();
    const auto* team = std::ranges::find(teams, id, &Team::id);
    return team == teams.end() ? fmt::format("Car {}", id) : std::string(team->car);
}

std::string compound_name(std::uint8_t id) {
    const auto* compound = std::ranges::find(compounds, id, &Compound::id);
    return compound == compounds.end() ? std::string() : std::string(compound->name);
}

}
