/*
 * Brings the many spellings of a car together. normalize_car_display_name cuts away what the entry
 * adds to the name, while canonical_content_key tries one reading after another until one is
 * accepted as an id.
 */
#include "names/car_keys.h"

#include "base/text.h"
#include "names/acc_car_models.h"
#include "names/lmu_cars.h"
#include "names/raceroom_cars.h"

#include <algorithm>

namespace names {
namespace {

bool is_digit(char c) { return c >= '0' && c <= '9'; }

std::string_view without_race_number(std::string_view name) {
    const std::size_t number = name.rfind(" #");
    if (number == std::string_view::npos || number + 2 == name.size()) return name;
    // "BMW M4 #46" becomes "BMW M4", but "BMW M4 #4b" stays whole.
    return std::ranges::all_of(name.substr(number + 2), is_digit) ? name.substr(0, number) : name;
}

std::string without_custom_team(std::string_view name) {
    constexpr std::string_view mark = "Custom Team ";
    const std::size_t at = name.find(mark);
    if (at == std::string_view::npos) return std::string(name);
    const std::string_view rest = name.substr(at + mark.size());
    const auto digits = std::ranges::find_if_not(rest, is_digit) - rest.begin();
    if (digits != 4) return std::string(name);  // no year
    // "BMW M4 Custom Team 2024 Evo" becomes "BMW M4 Evo": what follows the year brings its own
    // blank.
    return std::string(trim(name.substr(0, at))).append(rest.substr(4));
}

}

std::string normalize_car_display_name(std::string_view name) {
    return std::string(trim(without_custom_team(without_race_number(trim(name)))));
}

std::string canonical_content_key(std::string_view name) {
    // Goes before the tests for acceptance, so a model that refuses other names still keeps its
    // own id.
    if (canonical_content_lookup(name)) return std::string(name);
    if (auto key = car_class_key(name); content_key_accepted(key)) return key;
    if (auto key = cross_sim_car_key(name); content_key_accepted(key)) return key;
    std::string key = lower(name);
    std::ranges::replace_if(
        key, [](char c) { return c == ' ' || c == '-'; }, '_');
    if (content_key_accepted(key)) return key;
    // Only after the whole key has failed, so an Evo that is accepted itself is not cut down to
    // the model before it.
    if (key.ends_with("_evo") && content_key_accepted(key.substr(0, key.size() - 4)))
        return key.substr(0, key.size() - 4);
    return std::string(name);
}

}
