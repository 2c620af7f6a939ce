/*
 * Turns track names into the keys that upgrade steps compare, and guesses the game of a session
 * from its track and car. The guess lowers both names and then tries word lists and patterns in a
 * fixed order, where the first match wins. It keeps no state, so equal names give equal answers.
 */
#include "database/upgrade/old_names.h"

#include "base/text.h"
#include "names/track_keys.h"

#include <algorithm>
#include <span>

namespace database {
namespace {

using Words = std::span<const std::string_view>;

constexpr std::array<std::string_view, 3> ams2_cars{"stock car pro series", "copa truck", "super v8"};
// The search compares bytes and does not fold accents, so names are listed with and without them.
constexpr std::array<std::string_view, 8> ams2_tracks{"cascavel", "goiânia",  "goiania",    "tarumã",
                                                      "taruma",   "londrina", "velo città", "velo citta"};
constexpr std::array<std::string_view, 14> ovals{"daytona - oval",
                                                 "daytona oval",
                                                 "talladega",
                                                 "bristol",
                                                 "martinsville",
                                                 "richmond raceway",
                                                 "phoenix raceway",
                                                 "pocono",
                                                 "kansas speedway",
                                                 "iowa speedway",
                                                 "homestead",
                                                 "michigan international",
                                                 "texas motor speedway",
                                                 "las vegas motor speedway"};
constexpr std::array<std::string_view, 6> acc_classes{"_gt2", "_gt4", "_cup", "_st", "_challenge", "_tcx"};
constexpr std::array<std::string_view, 3> prototypes{"_lmp", "_lmh", "_lmdh"};

bool contains_one_of(std::string_view text, Words words) {
    return std::ranges::any_of(words, [&](auto word) { return text.find(word) != std::string_view::npos; });
}

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Expects a lowered name, since a capital or a space rules it out. The class must end the name or
// be followed by an underscore: "abc_st" and "abc_gt4_evo" pass, "abc_story" does not. An empty
// name has no class and fails.
bool is_acc_model_id(const std::string& car) {
    const bool is_id =
        std::ranges::all_of(car, [](char c) { return is_digit(c) || (c >= 'a' && c <= 'z') || c == '_'; });
    const bool has_class = std::ranges::any_of(acc_classes, [&](auto word) {
        return car.ends_with(word) || car.find(std::string(word) + "_") != std::string::npos;
    });
    return is_id && has_class && !contains_one_of(car, prototypes);
}

}

// Trimming comes before the replacement, or outer spaces would turn into underscores: " Red Bull
// Ring " becomes "red_bull_ring".
std::string snake_name_key(std::string_view name) { return replace_all(lower(trim(name)), " ", "_"); }

// "Sakhir (Bahrain)" becomes "sakhir_(bahrain)", which is in the list and stays so; a name not
// listed is folded from its original form, not from the snake one.
std::string stored_track_key(std::string_view name) {
    const std::string snake = snake_name_key(name);
    const bool is_readers = std::ranges::find(reader_track_spellings, snake, &ReaderSpelling::name)
                            != reader_track_spellings.end();
    return is_readers ? snake : names::fold_name_accents(name);
}

std::optional<std::string_view> infer_legacy_session_game(std::string_view track_name,
                                                          std::string_view car_name) {
    const std::string track = lower(track_name);
    const std::string car = lower(car_name);
    if (contains_one_of(car, ams2_cars) || contains_one_of(track, ams2_tracks)) return "ams2";
    // The size is tested before the fourth character is read: "f1 2020" matches, "f1 " and "f1
    // car" do not.
    if (car.starts_with("f1 ") && car.size() > 3 && is_digit(car[3])) return "f1";
    if (car.find("forza edition") != std::string::npos) return "forza";
    if (contains_one_of(track, ovals)) return "iracing";
    if (is_acc_model_id(car)) return "acc";
    return std::nullopt;
}

}
