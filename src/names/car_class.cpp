/*
 * Sorts a car into a class by the signs that occur in its name or in the class name that the game
 * gives. Both texts pass through normalized first; class_of then takes the first row of signs that
 * fits, so the order of the rows decides where a name holds several. car_class asks the game's
 * class name, then the car's name, and at last goes by the game alone. may_lack_wings takes a
 * class that is already found and looks at the name again for the exceptions.
 */
#include "names/car_class.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <string>

namespace names {
namespace {

struct Signs {
    CarClass car_class;
    std::string_view parts;  // any of which a name holds; a blank is the edge of a word
};
// The first that fits decides.
constexpr std::array<Signs, 13> signs{{
    // Cars for the road and a historic one, whose names hold that of a class
    {CarClass::unknown, "gt40| gt3 rs | gt3 touring | gt4 rs | gt4 std "},
    {CarClass::lmdh, "lmdh|acura arx"},
    {CarClass::hypercar,
     "hypercar|lmh|499p|9x8|gtp| gr010|963|v series r|m hybrid|a424|isotta fraschini|"
     "vanwall|sc63"},
    {CarClass::lmp1, "lmp1|ts050|919|r18"},
    {CarClass::lmp3, "lmp3| js p3|duqueine| lt p3"},
    {CarClass::lmp2, "lmp2|oreca|ligier js|dallara p2|multimatic"},
    {CarClass::cup, " cup | challenge | trofeo | tcx | gtc "},
    {CarClass::gt4, "gt4"},
    {CarClass::gte, "gte| rsr "},
    {CarClass::gt3, "gt3|gtr 3"},
    {CarClass::formula,
     "formula|indycar|dallara f|tatuus| w14 | rb19 |sf 23|open wheel|single seat| sf15| f138 "
     "| sf70h | lotus 98t | exos 125 | f reiza | f ultimate | f v10 | f v12 | f hitech | f classic | f usa "},
    {CarClass::touring, "tcr|btcc|touring"},
    {CarClass::stock_car, "nascar|v8 supercar|supercars|stock"},
}};

std::string normalized(std::string_view name) {
    // The blanks at both ends let a sign such as " cup " fit the first and the last word too.
    std::string text = " " + lower_ascii(name) + " ";
    std::ranges::replace_if(
        text, [](char c) { return c == '-' || c == '_'; }, ' ');
    return text;
}

// "f2004"
bool is_formula_year(std::string_view word) {
    return word.size() == 5 && word[0] == 'f' && word.find_first_not_of("0123456789", 1) == word.npos;
}

bool holds_any(const std::string& name, std::string_view parts) {
    return std::ranges::any_of(parts | std::views::split('|'), [&](auto part) {
        return name.find(std::string_view(part.begin(), part.end())) != name.npos;
    });
}

CarClass class_of(const std::string& name) {
    // "porsche_991ii_gt3_cup" holds " cup " and "gt3"; the cup row stands higher and wins.
    for (const auto& [car_class, parts] : signs)
        if (holds_any(name, parts)) return car_class;
    return std::ranges::any_of(words(name), is_formula_year) ? CarClass::formula : CarClass::unknown;
}

// "Silver Cup", "Pro-Am": who drives the car, and not what it is.
bool names_drivers(const std::string& class_name) {
    constexpr std::array<std::string_view, 10> known{"pro",  "am",       "silver", "national", "bronze",
                                                     "gold", "platinum", "cup",    "category", "class"};
    // all_of is true of no words at all, so a class name without words counts as one of drivers
    // and leaves the choice to the car.
    return std::ranges::all_of(words(class_name),
                               [&](auto word) { return std::ranges::find(known, word) != known.end(); });
}

}

CarClass car_class_from_car_name(std::string_view car) { return class_of(normalized(car)); }

CarClass car_class(GameKind game, std::string_view car, std::string_view class_name) {
    const std::string by_game = normalized(class_name);
    // Without names_drivers, "Silver Cup" would fit " cup " and make a GT3 car a cup car. For
    // Forza the class name is not asked at all.
    if (game != GameKind::Forza && !names_drivers(by_game))
        if (const CarClass found = class_of(by_game); found != CarClass::unknown) return found;
    if (const CarClass found = car_class_from_car_name(car); found != CarClass::unknown) return found;
    if (game == GameKind::ACC) return CarClass::gt3;
    if (game == GameKind::LMU) return CarClass::hypercar;
    return game == GameKind::F1 ? CarClass::formula : CarClass::unknown;
}

bool may_lack_wings(CarClass car_class, std::string_view car) {
    const std::string name = normalized(car);
    // "porsche 992 gt3 cup" holds "gt3" and gives false; "bmw m2 cs racing" as a cup car holds
    // none of these and gives true.
    if (car_class == CarClass::cup) return !holds_any(name, "gt3|gt4|911|challenge|trofeo");
    if (car_class == CarClass::formula)
        return holds_any(name, " vee |formula ford|1600| trainer | junior | vintage gen1 ");
    return car_class == CarClass::unknown;
}

}
