/*
 * Finds readable names for the numeric ids of cars, classes and teams, and for tyre compounds. The
 * embedded table is the base, and the data file of an installed game is laid over it. A missing or
 * unreadable game file costs only that second layer, and even a broken embedded table leaves an
 * empty set instead of a failure.
 */
#include "telemetry/raceroom/names.h"

#include "base/assets.h"
#include "base/byte_order_mark.h"
#include "base/record/json.h"
#include "platform/find_path.h"
#include "platform/folders.h"
#include "platform/read_file.h"
#include "platform/steam_libraries.h"
#include "telemetry/raceroom/log_target.h"

#include <array>

namespace telemetry::raceroom {

constexpr auto description(Of<Names>) {
    using T = Names;
    return record("Names", field<&T::cars>(required), field<&T::classes>(required),
                  field<&T::teams>(required));
}

namespace {

struct Named {
    std::string name;
};
// The game's file spells this key with a capital letter.
constexpr auto description(Of<Named>) { return record("Named", field<&Named::name>("Name")); }

struct GameData {
    std::map<std::string, Named> cars, classes, teams;
};
constexpr auto description(Of<GameData>) {
    using T = GameData;
    // Unlike in Names, no section is marked as required.
    return record("GameData", field<&T::cars>(), field<&T::classes>(), field<&T::teams>());
}

Result<GameData> read_game_data(const std::filesystem::path& folder) {
    const auto file = platform::find_path(folder, {"Game", "GameData", "General", "r3e-data.json"});
    if (!file) return fail("there is no such file");
    const std::string text = TRY(platform::read_file(*file));
    // A byte order mark at the start is not valid JSON, so it goes before parsing.
    return from_json<GameData>(without_byte_order_mark(text));
}

// The game's name replaces a built-in one with the same id, but an empty name does not wipe it
// out.
void add(Names::ById& names, const std::map<std::string, Named>& of_the_game) {
    for (const auto& [id, named] : of_the_game)
        if (!named.name.empty()) names[id] = named.name;
}

// The keys are text, as in JSON, so the id is written out in decimal first.
std::optional<std::string> find(const Names::ById& names, std::int32_t id) {
    const auto name = names.find(std::to_string(id));
    return name == names.end() ? std::nullopt : std::optional(name->second);
}

}

std::optional<std::string> Names::car_name(std::int32_t id) const { return find(cars, id); }
std::optional<std::string> Names::team_name(std::int32_t id) const { return find(teams, id); }
// An unknown class still gets a distinct label: 1234 becomes "Class 1234".
std::string Names::class_name(std::int32_t id) const {
    return find(classes, id).value_or("Class " + std::to_string(id));
}

Names built_in_names() {
    auto read = asset("raceroom/r3e_lookup.json").and_then(from_json<Names>);
    if (!read) target.error("Failed to parse embedded r3e_lookup.json: {}", read.error().text);
    return read.value_or(Names());
}

Names names_of_game(const std::filesystem::path& folder) {
    Names names = built_in_names();
    const auto data = read_game_data(folder);
    if (!data) {
        target.info("[R3E] No names from the game's r3e-data.json: {}", data.error().text);
        return names;
    }
    add(names.cars, data->cars);
    add(names.classes, data->classes);
    add(names.teams, data->teams);
    return names;
}

Names names_of_installed_game() {
    const auto home = platform::home_folder();
    if (!home) return built_in_names();
    const auto folders = platform::steam_game_folders(*home, "raceroom racing experience");
    // If several folders turn up, the first one counts.
    return folders.empty() ? built_in_names() : names_of_game(folders.front());
}

// The subtype goes first and the type is the fallback: subtype 2 gives "Soft" with any type, while
// subtype -1 with type 1 gives "Prime". If neither is known, the name is empty.
std::string tyre_compound_name(std::int32_t subtype, std::int32_t type) {
    constexpr std::array<std::string_view, 5> subtypes{"Primary", "Alternate", "Soft", "Medium", "Hard"};
    if (subtype >= 0 && subtype < static_cast<int>(subtypes.size()))
        return std::string(subtypes[static_cast<std::size_t>(subtype)]);
    return type == 0 ? "Option" : type == 1 ? "Prime" : "";
}

}
