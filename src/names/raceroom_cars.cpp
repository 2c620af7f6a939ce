/*
 * Brings what a simulator reports into one form: a car's name into the id that setups are kept
 * under, and a truck's gear into the gear its driver counts. The name is normalised first and then
 * looked up once in a table of other spellings, whose left column therefore has to be written in
 * the form that normalize_car_key returns. The gear is worked out from its number alone, once game
 * and car show that it is a truck's. The two functions share no state.
 */
#include "names/raceroom_cars.h"

#include "base/text.h"
#include "names/letters.h"

#include <algorithm>
#include <array>
#include <utility>

namespace names {
namespace {

// clang-format off
constexpr std::array<std::pair<std::string_view, std::string_view>, 68> other_names{{
    {"porsche_911_gt3_r", "porsche_911_gt3_r_2022"},
    {"911_gt3_r", "porsche_911_gt3_r_2022"},
    {"bmw_m4", "bmw_m4_gt3"},
    {"m4_gt3", "bmw_m4_gt3"},
    {"mercedes_amg_gt3", "mercedes_amg_gt3_2020"},
    {"amg_gt3", "mercedes_amg_gt3_2020"},
    {"lamborghini_huracan", "lamborghini_huracan_gt3_evo2"},
    {"huracan_gt3", "lamborghini_huracan_gt3_evo2"},
    {"mclaren_720s", "mclaren_720s_gt3"},
    {"720s_gt3", "mclaren_720s_gt3"},
    {"ferrari_296", "ferrari_296_gt3"},
    {"296_gt3", "ferrari_296_gt3"},
    {"hyundai_elantra_tcr_2021", "hyundai_elantra_n_tcr"},
    {"hyundai_elantra_tcr_2022", "hyundai_elantra_n_tcr"},
    {"amg_mercedes_190_e_2_5_16_evolution_ii_1992", "amg_mercedes_benz_190e_evo_ii_dtm"},
    {"mercedes_190e_evo_ii_dtm", "amg_mercedes_benz_190e_evo_ii_dtm"},
    {"amg_mercedes_c_klasse_dtm_1995", "amg_mercedes_benz_c_klasse_dtm_1995"},
    {"amg_mercedes_c_klasse_dtm_2005", "amg_mercedes_benz_c_klasse_dtm_2005"},
    {"amg_mercedes_clk_dtm", "amg_mercedes_benz_clk_dtm"},
    {"amg_mercedes_clk_dtm_2002", "amg_mercedes_benz_clk_dtm"},
    {"amg_mercedes_clk_dtm_2003", "amg_mercedes_benz_clk_dtm"},
    {"audi_90_quattro", "audi_90_quattro_gto"},
    {"audi_a4_super_touring_1995", "audi_a4_super_touring"},
    {"audi_r8_lms_gt2_2019", "audi_r8_lms_gt2"},
    {"audi_r8_lms_gt4_2020", "audi_r8_lms_gt4"},
    {"audi_rs_3_lms", "audi_rs_3_lms_tcr"},
    {"audi_tt_cup_2015", "audi_tt_cup"},
    {"audi_tt_cup_2016", "audi_tt_cup"},
    {"bmw_320_turbo", "bmw_320_turbo_group_5"},
    {"bmw_e90_320_tc", "bmw_320_tc_wtcc"},
    {"bmw_m2_cs_racing_2021", "bmw_m2_cs_racing"},
    {"bmw_m3_e30_gr_a", "bmw_m3_e30_gr_a_dtm"},
    {"bmw_m3_e92_gt", "bmw_m3_gt2"},
    {"bmw_m3_sport_evolution", "bmw_m3_sport_evolution_dtm"},
    {"bmw_m4_gt4_f82", "bmw_m4_gt4"},
    {"chevrolet_corvette_c6_r_zr1", "chevrolet_corvette_c6r_gt2"},
    {"chevrolet_corvette_z06_r_gt3_gtm15", "chevrolet_corvette_z06_r_gt3"},
    {"chevrolet_rml_cruze_tc1_2015", "chevrolet_rml_cruze_tc1"},
    {"chevrolet_rml_cruze_tc1_2016", "chevrolet_rml_cruze_tc1"},
    {"chevrolet_rml_cruze_tc1_2017", "chevrolet_rml_cruze_tc1"},
    {"cupra_leon_competicion", "cupra_leon_competicion_tcr"},
    {"dtm_mercedes_amg_c_coupe", "mercedes_benz_amg_c_coupe_dtm_2013"},
    {"dtm_mercedes_amg_c_coupe_14", "mercedes_benz_amg_c_coupe_dtm_2014"},
    {"ferrari_488_gt3_evo_2020_dtm", "ferrari_488_gt3_evo_dtm"},
    {"ford_mustang_gt_dtm", "ford_mustang_gt_dtm_1995"},
    {"formula_rr_90_v8", "formula_raceroom_90_v8"},
    {"formula_rr_90_v10", "formula_raceroom_90_v10"},
    {"formula_rr_90_v12", "formula_raceroom_90_v12"},
    {"honda_civic_wtcc_2014", "honda_civic_wtcc"},
    {"honda_civic_wtcc_2015", "honda_civic_wtcc"},
    {"honda_civic_wtcc_2016", "honda_civic_wtcc"},
    {"honda_civic_wtcc_2017", "honda_civic_wtcc"},
    {"lamborghini_huracan_gt3_evo_ii", "lamborghini_huracan_gt3_evo2"},
    {"mclaren_mercedes_slr_722_gt", "mclaren_slr_722_gt"},
    {"mercedes_amg_c_63_dtm_2015", "mercedes_amg_c63_dtm_2015"},
    {"mercedes_amg_c_63_dtm_2016", "mercedes_amg_c63_dtm_2016"},
    {"mercedes_amg_gt4_2020", "mercedes_amg_gt4"},
    {"nissan_300zx_z32", "nissan_300zx_z32_gto"},
    {"nissan_silvia_turbo", "nissan_silvia_turbo_group_5"},
    {"nissan_skyline_2000rs", "nissan_skyline_2000rs_group_5"},
    {"nissan_skyline_gtr_r32_group_n", "nissan_skyline_gtr_r32"},
    {"opel_calibra_v6_dtm", "opel_calibra_v6_dtm_1995"},
    {"opel_omega_3000_evo500", "opel_omega_3000_evo500_dtm"},
    {"porsche_911_carrera_cup_964", "porsche_911_carrera_cup"},
    {"porsche_911_rsr_2019", "porsche_911_rsr"},
    {"porsche_cayman_gt4_clubsport", "porsche_718_cayman_gt4_clubsport"},
    {"volkswagen_scirocco_gr2", "volkswagen_scirocco"},
    {"volvo_850_super_touring", "volvo_850_saloon_super_touring"},
}};
// clang-format on

}

// The whole key has to equal a row's left side, not just contain it: "bmw_m4" becomes
// "bmw_m4_gt3", while "bmw_m4_gt3" has no row and comes back as it is.
std::string cross_sim_car_key(std::string_view name) {
    std::string key = normalize_car_key(name);
    // The first match ends the search and its target isn't looked up again, so a new row must
    // point at the final id and not at another row's left side.
    const auto other = std::ranges::find(other_names, key, &decltype(other_names)::value_type::first);
    return other == other_names.end() ? key : std::string(other->second);
}

// Half gears are rounded up: 12 - 12 / 2 is 6, and 11 - 11 / 2 is 11 - 5, also 6, so both halves
// of a gear give the same number.
std::int32_t normalize_truck_gear(std::optional<GameKind> game, std::string_view car, std::int32_t gear) {
    // An empty game compares unequal to RaceRoom, so the gear is then left alone. "truck" may
    // stand anywhere in the car's name, in upper or lower case.
    const bool is_truck = game == GameKind::RaceRoom && lower_ascii(car).find("truck") != std::string::npos;
    // Plain gear / 2 would turn the first half gear into 0; 1 - 1 / 2 keeps it at 1. Zero and
    // negative gears pass through unchanged.
    return is_truck && gear > 0 ? gear - gear / 2 : gear;
}

}
