/*
 * Recognises the car behind an entry's name in Le Mans Ultimate, where the name may tell the model
 * or just the team and the year. lmu_car_model does the work: it normalises the name, tries it as
 * an id, then as one of a few LMP2 teams, and then goes through the rules from top to bottom, kept
 * to the class behind the colon if there is one. The other public functions build on its answer
 * and add a display name, a class or a key to fall back on. Ids tie the two tables together, so a
 * new model needs a row in both.
 */
#include "names/lmu_cars.h"

#include "base/text.h"
#include "names/letters.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

namespace names {
namespace {

// The class that stands behind the colon of an entry's name.
std::optional<LmuClass> class_in(std::string_view name) {
    // "Team WRT 2024 #31:LMGT3" gives gt3. A name without a colon, or with nothing behind it,
    // gives none.
    const std::size_t colon = name.find(':');
    if (colon == std::string_view::npos) return std::nullopt;
    const auto found = words(name.substr(colon + 1));
    if (found.empty()) return std::nullopt;
    const std::string word = lower_ascii(found.front());
    // LMH and LMDh cars share one class here, unlike in CarClass, which keeps them apart.
    if (word == "lmh" || word == "lmdh") return LmuClass::hypercar;
    if (word == "lmp2") return LmuClass::lmp2;
    if (word == "lmp3") return LmuClass::lmp3;
    if (word == "gte") return LmuClass::gte;
    if (word == "gt3" || word == "lmgt3") return LmuClass::gt3;
    // An unknown word is no error: lmu_car_model then tries the rules of every class.
    return std::nullopt;
}

// A car is the first whose words all occur in the name. Models come before teams, since a team may change its
// car from one year to the next. Road cars of other simulators must not fit: hence "gt3" beside a GT3 model.
struct Rule {
    // May stand in several rows, for a model and its teams. All rows of one id need the same
    // class, because lmu_car_class reads it from the first of them.
    std::string_view id;
    LmuClass car_class;
    // Unused places stay empty, and an empty word is found in every name, so a rule with one word
    // needs no special case.
    std::array<std::string_view, 3> words;
};
// clang-format off
constexpr std::array rules{
    Rule{"alpine_a424", LmuClass::hypercar, {"a424"}},
    Rule{"aston_martin_valkyrie_lmh", LmuClass::hypercar, {"valkyrie", "lmh"}},
    Rule{"bmw_m_hybrid_v8", LmuClass::hypercar, {"m_hybrid"}},
    Rule{"cadillac_v_series_r", LmuClass::hypercar, {"cadillac"}},
    Rule{"ferrari_499p", LmuClass::hypercar, {"499p"}},
    Rule{"genesis_gmr_001_lmdh", LmuClass::hypercar, {"genesis"}},
    Rule{"glickenhaus_scg_007", LmuClass::hypercar, {"glickenhaus"}},
    Rule{"isotta_fraschini_tipo_6", LmuClass::hypercar, {"isotta"}},
    Rule{"lamborghini_sc63", LmuClass::hypercar, {"sc63"}},
    Rule{"peugeot_9x8_2024", LmuClass::hypercar, {"peugeot", "2024"}},
    Rule{"peugeot_9x8_2024", LmuClass::hypercar, {"peugeot", "2025"}},
    Rule{"peugeot_9x8", LmuClass::hypercar, {"peugeot"}},
    Rule{"porsche_963", LmuClass::hypercar, {"963"}},
    Rule{"toyota_gr010_hybrid", LmuClass::hypercar, {"toyota", "gr010"}},
    Rule{"vanwall_vandervell_680", LmuClass::hypercar, {"vanwall"}},
    Rule{"oreca_07_lmp2", LmuClass::lmp2, {"oreca"}},
    Rule{"oreca_07_lmp2", LmuClass::lmp2, {"lmp2"}},  // the only one there is
    Rule{"duqueine_d09", LmuClass::lmp3, {"d09"}},
    Rule{"ginetta_g61_lt_p3", LmuClass::lmp3, {"g61"}},
    Rule{"ligier_js_p325", LmuClass::lmp3, {"p325"}},
    Rule{"aston_martin_vantage_gte", LmuClass::gte, {"vantage", "gte"}},
    Rule{"corvette_c8r", LmuClass::gte, {"c8r"}},
    Rule{"ferrari_488_gte", LmuClass::gte, {"488", "gte"}},
    Rule{"porsche_911_rsr_19", LmuClass::gte, {"911", "rsr"}},
    Rule{"aston_martin_vantage_gt3", LmuClass::gt3, {"aston", "vantage", "lmgt3"}},
    Rule{"bmw_m4_lmgt3_evo", LmuClass::gt3, {"m4", "lmgt3", "evo"}},
    Rule{"bmw_m4_gt3", LmuClass::gt3, {"bmw", "m4", "lmgt3"}},
    Rule{"corvette_z06_gt3", LmuClass::gt3, {"corvette", "z06", "gt3"}},
    Rule{"ferrari_296_gt3", LmuClass::gt3, {"ferrari", "296", "gt3"}},
    Rule{"ford_mustang_gt3", LmuClass::gt3, {"ford", "mustang", "gt3"}},
    Rule{"lamborghini_huracan_gt3_evo2", LmuClass::gt3, {"huracan", "gt3", "evo2"}},
    Rule{"lexus_rc_f_gt3", LmuClass::gt3, {"lexus", "rc", "gt3"}},
    Rule{"mclaren_720s_gt3_evo", LmuClass::gt3, {"720s", "gt3", "evo"}},
    Rule{"mercedes_amg_gt3", LmuClass::gt3, {"mercedes", "amggt3"}},
    Rule{"porsche_911_gt3_r", LmuClass::gt3, {"911", "lmgt3"}},

    Rule{"alpine_a424", LmuClass::hypercar, {"alpine_endurance"}},
    Rule{"aston_martin_valkyrie_lmh", LmuClass::hypercar, {"aston_martin_thor"}},
    Rule{"bmw_m_hybrid_v8", LmuClass::hypercar, {"bmw_m_team"}},
    Rule{"ferrari_499p", LmuClass::hypercar, {"ferrari_af_corse"}},
    Rule{"lamborghini_sc63", LmuClass::hypercar, {"lamborghini_iron_lynx"}},
    Rule{"porsche_963", LmuClass::hypercar, {"porsche_penske"}},
    Rule{"porsche_963", LmuClass::hypercar, {"hertz_team_jota"}},
    Rule{"toyota_gr010_hybrid", LmuClass::hypercar, {"toyota_gazoo"}},
    Rule{"corvette_c8r", LmuClass::gte, {"corvette_racing"}},
    Rule{"ferrari_488_gte", LmuClass::gte, {"af_corse", "gte"}},
    Rule{"aston_martin_vantage_gt3", LmuClass::gt3, {"heart_of_racing"}},
    Rule{"oreca_07_lmp2", LmuClass::lmp2, {"team_wrt", "2023"}},
    Rule{"bmw_m4_gt3", LmuClass::gt3, {"team_wrt"}},
    Rule{"corvette_z06_gt3", LmuClass::gt3, {"tf_sport"}},
    Rule{"ferrari_296_gt3", LmuClass::gt3, {"vista_af_corse"}},
    Rule{"lamborghini_huracan_gt3_evo2", LmuClass::gt3, {"iron_lynx", "2024"}},
    Rule{"lamborghini_huracan_gt3_evo2", LmuClass::gt3, {"iron_dames", "2024"}},
    Rule{"lexus_rc_f_gt3", LmuClass::gt3, {"akkodis_asp"}},
    Rule{"mercedes_amg_gt3", LmuClass::gt3, {"iron_lynx", "2025"}},
    Rule{"porsche_911_gt3_r", LmuClass::gt3, {"manthey"}},
    Rule{"porsche_911_gt3_r", LmuClass::gt3, {"iron_dames", "2025"}},
    Rule{"ford_mustang_gt3", LmuClass::gt3, {"proton_competition", "lmgt3"}},
    Rule{"mclaren_720s_gt3_evo", LmuClass::gt3, {"united_autosports", "lmgt3"}},
};

using Named = std::pair<std::string_view, std::string_view>;
// Found by id, so the order is free; an id that several rules share needs one row.
constexpr std::array names_of_models{
    Named{"alpine_a424", "Alpine A424"},
    Named{"aston_martin_valkyrie_lmh", "Aston Martin Valkyrie"},
    Named{"bmw_m_hybrid_v8", "BMW M Hybrid V8"},
    Named{"cadillac_v_series_r", "Cadillac V-Series.R"},
    Named{"ferrari_499p", "Ferrari 499P"},
    Named{"genesis_gmr_001_lmdh", "Genesis GMR-001"},
    Named{"glickenhaus_scg_007", "Glickenhaus SCG 007"},
    Named{"isotta_fraschini_tipo_6", "Isotta Fraschini Tipo 6"},
    Named{"lamborghini_sc63", "Lamborghini SC63"},
    Named{"peugeot_9x8_2024", "Peugeot 9X8 2024"},
    Named{"peugeot_9x8", "Peugeot 9X8"},
    Named{"porsche_963", "Porsche 963"},
    Named{"toyota_gr010_hybrid", "Toyota GR010 Hybrid"},
    Named{"vanwall_vandervell_680", "Vanwall Vandervell 680"},
    Named{"oreca_07_lmp2", "Oreca 07"},
    Named{"duqueine_d09", "Duqueine D09"},
    Named{"ginetta_g61_lt_p3", "Ginetta G61-LT-P3"},
    Named{"ligier_js_p325", "Ligier JS P325"},
    Named{"aston_martin_vantage_gte", "Aston Martin Vantage GTE"},
    Named{"corvette_c8r", "Corvette C8.R"},
    Named{"ferrari_488_gte", "Ferrari 488 GTE"},
    Named{"porsche_911_rsr_19", "Porsche 911 RSR-19"},
    Named{"aston_martin_vantage_gt3", "Aston Martin Vantage GT3"},
    Named{"bmw_m4_lmgt3_evo", "BMW M4 GT3 Evo"},
    Named{"bmw_m4_gt3", "BMW M4 GT3"},
    Named{"corvette_z06_gt3", "Corvette Z06 GT3.R"},
    Named{"ferrari_296_gt3", "Ferrari 296 GT3"},
    Named{"ford_mustang_gt3", "Ford Mustang GT3"},
    Named{"lamborghini_huracan_gt3_evo2", "Lamborghini Huracan GT3 Evo 2"},
    Named{"lexus_rc_f_gt3", "Lexus RC F GT3"},
    Named{"mclaren_720s_gt3_evo", "McLaren 720S GT3 Evo"},
    Named{"mercedes_amg_gt3", "Mercedes-AMG GT3"},
    Named{"porsche_911_gt3_r", "Porsche 911 GT3 R"},
};
// clang-format on
static_assert(std::ranges::all_of(rules, [](const Rule& rule) {
    // lmu_car_name reads the row that it finds without a test for the end. This check makes that
    // possible: a rule without a display name does not compile.
    return std::ranges::find(names_of_models, rule.id, &Named::first) != names_of_models.end();
}));

bool is_lmp2_team(std::string_view name) {
    // The words are compared with a normalised name, in which each blank and each dash becomes its
    // own "_": "Iron Lynx - Proton" turns into "iron_lynx___proton", with three of them.
    return std::ranges::any_of(
        std::array<std::string_view, 3>{"awa_racing", "inter_europol", "iron_lynx___proton"},
        [&](auto team) { return name.find(team) != std::string_view::npos; });
}

std::string normalised(std::string_view name) {
    std::string text = fold_letters(lower(name), car_letters);
    // Replaces one by one and keeps dots, colons and "#", unlike normalize_car_key. Collapsing
    // runs here would break the team words that count on them.
    std::ranges::replace_if(
        text, [](char c) { return c == ' ' || c == '-'; }, '_');
    return text;
}

}

std::optional<std::string> lmu_car_model(std::string_view name) {
    std::string key = normalised(name);
    // An id has to be tried as it is, since it need not fit its own rule: "mercedes_amg_gt3" does
    // not hold "amggt3", and "bmw_m4_gt3" does not hold "lmgt3".
    if (std::ranges::find(rules, key, &Rule::id) != rules.end()) return key;
    // Stands before the rules, because "Iron Lynx - Proton 2024" also holds "iron_lynx" and "2024"
    // and would become a Lamborghini. The class behind the colon is not asked for these teams.
    if (is_lmp2_team(key)) return "oreca_07_lmp2";
    const auto named_class = class_in(name);
    // The first fit wins, so rows with more words stand above their general ones: "Peugeot 2025"
    // gives peugeot_9x8_2024, and only a Peugeot without either year reaches peugeot_9x8. In the
    // same way "Team WRT 2023" is the Oreca, and the team in another year the BMW M4.
    const auto rule = std::ranges::find_if(rules, [&](const Rule& r) {
        // The class keeps a team's cars apart: "Iron Lynx 2024 #63:LMH" skips the GT3 row of that
        // team and, as no hypercar row fits, gives no model.
        return (!named_class || r.car_class == *named_class) && std::ranges::all_of(r.words, [&](auto word) {
                   return key.find(word) != std::string::npos;
               });
    });
    return rule == rules.end() ? std::nullopt : std::optional(std::string(rule->id));
}

std::optional<std::string> lmu_car_name(std::string_view name) {
    const auto model = lmu_car_model(name);
    if (!model) return std::nullopt;
    // The model is always an id from the rules, also for the LMP2 teams, so the search cannot
    // fail.
    return std::string(std::ranges::find(names_of_models, *model, &Named::first)->second);
}

// Always gives a text, even for a car that no rule knows, so a caller cannot tell from it whether
// the model was found.
std::string car_class_key(std::string_view name) { return lmu_car_model(name).value_or(normalised(name)); }

std::optional<LmuClass> lmu_car_class(std::string_view name) {
    // lmu_car_model does not trim: a blank at the end would become "_" and keep an id from being
    // recognised.
    const auto model = lmu_car_model(trim(name));
    // The name may still tell the class where the model is unknown: "Iron Lynx 2024 #63:LMH" is a
    // hypercar.
    if (!model) return class_in(name);
    // For a known model its row decides, even against the class in the name, which can differ
    // where the LMP2 teams were matched first.
    return std::ranges::find(rules, *model, &Rule::id)->car_class;
}

}
