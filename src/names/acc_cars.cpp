/*
 * Finds the figures of a car model by its exact id in a table built at compile time. Both public
 * functions go through find, a binary search, so the rows have to stay sorted by id; the
 * static_assert stops the build when one is out of place. Nothing is normalised here: with
 * capitals or blanks, "Mercedes AMG GT3" is an unknown id.
 */
#include "names/acc_cars.h"

#include <algorithm>
#include <array>

namespace {

struct Row {
    std::string_view id;
    // Filled by position: {6, 6450} is base_tc_level 6 and max_rpm 6450, so swapping the two
    // members in the header would still compile and exchange the figures.
    AccCarModel model;
    // A row that leaves it out accepts other names.
    bool other_names_accepted = true;
};

// clang-format off
constexpr std::array<Row, 54> models{{
    {"alpine_a110_gt4", {6, 6450}, false},
    {"amr_v12_vantage_gt3", {6, 7750}},
    {"amr_v8_vantage_gt3", {6, 7300}},
    {"amr_v8_vantage_gt4", {6, 7000}, false},
    {"audi_r8_gt4", {6, 8650}, false},
    {"audi_r8_lms", {6, 8650}},
    {"audi_r8_lms_evo", {6, 8650}},
    {"audi_r8_lms_evo_ii", {6, 8650}},
    {"audi_r8_lms_gt2", {6, 8650}, false},
    {"bentley_continental_gt3_2016", {6, 7500}},
    {"bentley_continental_gt3_2018", {6, 7400}},
    {"bmw_m2_cs_racing", {6, 7520}, false},
    {"bmw_m4_gt3", {6, 7000}},
    {"bmw_m4_gt4", {6, 7600}, false},
    {"bmw_m6_gt3", {6, 7100}},
    {"chevrolet_camaro_gt4r", {6, 7500}, false},
    {"ferrari_296_gt3", {6, 8000}},
    {"ferrari_488_challenge_evo", {2, 8000}},
    {"ferrari_488_gt3", {6, 7300}},
    {"ferrari_488_gt3_evo", {6, 7300}},
    {"ford_mustang_gt3", {6, 8350}},
    {"ginetta_g55_gt4", {6, 7200}, false},
    {"honda_nsx_gt3", {6, 7500}},
    {"honda_nsx_gt3_evo", {6, 7500}},
    {"jaguar_g3", {6, 8750}},
    {"ktm_xbow_gt2", {6, 7500}, false},
    {"ktm_xbow_gt4", {6, 6500}, false},
    {"lamborghini_gallardo_rex", {6, 8650}},
    {"lamborghini_huracan_gt3", {6, 8650}},
    {"lamborghini_huracan_gt3_evo", {6, 8650}},
    {"lamborghini_huracan_gt3_evo2", {6, 8650}},
    {"lamborghini_huracan_st", {4, 8650}},
    {"lamborghini_huracan_st_evo2", {4, 8650}},
    {"lexus_rc_f_gt3", {6, 7750}},
    {"maserati_mc20_gt2", {6, 8000}, false},
    {"maserati_mc_gt4", {6, 7000}, false},
    {"mclaren_570s_gt4", {2, 7600}, false},
    {"mclaren_650s_gt3", {5, 7500}},
    {"mclaren_720s_gt3", {5, 7700}},
    {"mclaren_720s_gt3_evo", {5, 7700}},
    {"mercedes_amg_gt2", {6, 7500}, false},
    {"mercedes_amg_gt3", {6, 7900}},
    {"mercedes_amg_gt3_evo", {6, 7900}},
    {"mercedes_amg_gt4", {6, 7000}, false},
    {"nissan_gt_r_gt3_2017", {6, 7500}},
    {"nissan_gt_r_gt3_2018", {6, 7500}},
    {"porsche_718_cayman_gt4_mr", {6, 7800}, false},
    {"porsche_935", {6, 7250}, false},
    {"porsche_991_gt3_r", {6, 9250}},
    {"porsche_991ii_gt2_rs_cs_evo", {6, 7250}, false},
    {"porsche_991ii_gt3_cup", {6, 8500}},
    {"porsche_991ii_gt3_r", {6, 9250}},
    {"porsche_992_gt3_cup", {6, 8750}},
    {"porsche_992_gt3_r", {6, 9250}},
}};
// clang-format on
static_assert(std::ranges::is_sorted(models, {}, &Row::id));

const Row* find(std::string_view model_id) {
    const auto row = std::ranges::lower_bound(models, model_id, {}, &Row::id);
    // lower_bound gives the first id that is not smaller, which need not be the one asked for:
    // "audi_r8" lands on "audi_r8_gt4" and gives null. The test against end() comes first, since a
    // text that sorts behind the last id has no row to read.
    return row != models.end() && row->id == model_id ? &*row : nullptr;
}

}

const AccCarModel* canonical_content_lookup(std::string_view model_id) {
    const Row* row = find(model_id);
    // Points into the constant table, so it stays valid for the whole run and nobody frees it.
    return row ? &row->model : nullptr;
}

bool content_key_accepted(std::string_view model_id) {
    const Row* row = find(model_id);
    return row && row->other_names_accepted;
}
