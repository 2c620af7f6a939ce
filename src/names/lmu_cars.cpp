#include "names/lmu_cars.h"

#include "base/text.h"
#include "names/letters.h"

#include <algorithm>
#include <array>
#include <optional>

namespace names {
namespace {

// The class that stands behind the colon of an entry's name.
std::optional<LmuClass> class_in(std::string_view name) {
    const std::size_t colon = name.find(':');
    if (colon == std::string_view::npos) return std::nullopt;
    const auto found = words(name.substr(colon + 1));
    if (found.empty()) return std::nullopt;
    const std::string word = lower_ascii(found.front());
    if (word == "lmh" || word == "lmdh") return LmuClass::hypercar;
    if (word == "lmp2") return LmuClass::lmp2;
    if (word == "lmp3") return LmuClass::lmp3;
    if (word == "gte") return LmuClass::gte;
    if (word == "gt3" || word == "lmgt3") return LmuClass::gt3;
    return std::nullopt;
}

// A car is the first whose words all occur in the name. Models come before teams, since a team may change its
// car from one year to the next. Road cars of other simulators must not fit: hence "gt3" beside a GT3 model.
struct Rule {
    std::string_view id;
    LmuClass car_class;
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
// clang-format on

bool is_lmp2_team(std::string_view name) {
    return std::ranges::any_of(
        std::array<std::string_view, 3>{"awa_racing", "inter_europol", "iron_lynx___proton"},
        [&](auto team) { return name.find(team) != std::string_view::npos; });
}

std::string normalised(std::string_view name) {
    std::string text = fold_letters(lower(name), car_letters);
    std::ranges::replace_if(
        text, [](char c) { return c == ' ' || c == '-'; }, '_');
    return text;
}

}

std::optional<std::string> lmu_car_model(std::string_view name) {
    std::string key = normalised(name);
    if (std::ranges::find(rules, key, &Rule::id) != rules.end()) return key;
    if (is_lmp2_team(key)) return "oreca_07_lmp2";
    const auto named_class = class_in(name);
    const auto rule = std::ranges::find_if(rules, [&](const Rule& r) {
        return (!named_class || r.car_class == *named_class) && std::ranges::all_of(r.words, [&](auto word) {
                   return key.find(word) != std::string::npos;
               });
    });
    return rule == rules.end() ? std::nullopt : std::optional(std::string(rule->id));
}

std::string car_class_key(std::string_view name) { return lmu_car_model(name).value_or(normalised(name)); }

std::optional<LmuClass> lmu_car_class(std::string_view name) {
    const auto model = lmu_car_model(trim(name));
    if (!model) return class_in(name);
    return std::ranges::find(rules, *model, &Rule::id)->car_class;
}

}
