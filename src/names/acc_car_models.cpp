/*
 * Answers questions about car models from three constant tables: one of known models, and two that
 * derive brand and class from the wording of an id. Number and id lookups need an entry in the
 * model table, while brand and class work on any id that fits their patterns, and the display name
 * falls back to the id itself. Nothing here changes at run time, and the views and pointers handed
 * out refer to constants that last as long as the program.
 */
#include "names/acc_car_models.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <utility>

namespace names {
namespace {

// clang-format off
constexpr std::array<AccCarModel, 54> models{{
    {0, "porsche_991_gt3_r", "Porsche 911 GT3 R", 9250},
    {1, "mercedes_amg_gt3", "Mercedes-AMG GT3", 7900},
    {2, "ferrari_488_gt3", "Ferrari 488 GT3", 7300},
    {3, "audi_r8_lms", "Audi R8 LMS", 8650},
    {4, "lamborghini_huracan_gt3", "Lamborghini Huracan GT3", 8650},
    {5, "mclaren_650s_gt3", "McLaren 650S GT3", 7500},
    {6, "nissan_gt_r_gt3_2018", "Nissan GT-R Nismo GT3 2018", 7500},
    {7, "bmw_m6_gt3", "BMW M6 GT3", 7100},
    {8, "bentley_continental_gt3_2018", "Bentley Continental GT3 2018", 7400},
    {9, "porsche_991ii_gt3_cup", "Porsche 911 II GT3 Cup", 8500},
    {10, "nissan_gt_r_gt3_2017", "Nissan GT-R Nismo GT3 2017", 7500},
    {11, "bentley_continental_gt3_2016", "Bentley Continental GT3 2016", 7500},
    {12, "amr_v12_vantage_gt3", "Aston Martin V12 Vantage GT3", 7750},
    {13, "lamborghini_gallardo_rex", "Lamborghini Gallardo R-EX", 8650},
    {14, "jaguar_g3", "Emil Frey Jaguar G3", 8750},
    {15, "lexus_rc_f_gt3", "Lexus RC F GT3", 7750},
    {16, "lamborghini_huracan_gt3_evo", "Lamborghini Huracan GT3 Evo", 8650},
    {17, "honda_nsx_gt3", "Honda NSX GT3", 7500},
    {18, "lamborghini_huracan_st", "Lamborghini Huracan ST", 8650},
    {19, "audi_r8_lms_evo", "Audi R8 LMS Evo", 8650},
    {20, "amr_v8_vantage_gt3", "Aston Martin V8 Vantage GT3", 7300},
    {21, "honda_nsx_gt3_evo", "Honda NSX GT3 Evo", 7500},
    {22, "mclaren_720s_gt3", "McLaren 720S GT3", 7700},
    {23, "porsche_991ii_gt3_r", "Porsche 911 II GT3 R", 9250},
    {24, "ferrari_488_gt3_evo", "Ferrari 488 GT3 Evo", 7300},
    {25, "mercedes_amg_gt3_evo", "Mercedes-AMG GT3 Evo", 7900},
    {26, "ferrari_488_challenge_evo", "Ferrari 488 Challenge Evo", 8000},
    {27, "bmw_m2_cs_racing", "BMW M2 CS Racing", 7520, false},
    {28, "porsche_992_gt3_cup", "Porsche 992 GT3 Cup", 8750},
    {29, "lamborghini_huracan_st_evo2", "Lamborghini Huracan ST Evo 2", 8650},
    {30, "bmw_m4_gt3", "BMW M4 GT3", 7000},
    {31, "audi_r8_lms_evo_ii", "Audi R8 LMS Evo II", 8650},
    {32, "ferrari_296_gt3", "Ferrari 296 GT3", 8000},
    {33, "lamborghini_huracan_gt3_evo2", "Lamborghini Huracan GT3 Evo 2", 8650},
    {34, "porsche_992_gt3_r", "Porsche 992 GT3 R", 9250},
    {35, "mclaren_720s_gt3_evo", "McLaren 720S GT3 Evo", 7700},
    {36, "ford_mustang_gt3", "Ford Mustang GT3", 8350},
    {50, "alpine_a110_gt4", "Alpine A110 GT4", 6450, false},
    {51, "amr_v8_vantage_gt4", "Aston Martin V8 Vantage GT4", 7000, false},
    {52, "audi_r8_gt4", "Audi R8 LMS GT4", 8650, false},
    {53, "bmw_m4_gt4", "BMW M4 GT4", 7600, false},
    {55, "chevrolet_camaro_gt4r", "Chevrolet Camaro GT4.R", 7500, false},
    {56, "ginetta_g55_gt4", "Ginetta G55 GT4", 7200, false},
    {57, "ktm_xbow_gt4", "KTM X-Bow GT4", 6500, false},
    {58, "maserati_mc_gt4", "Maserati MC GT4", 7000, false},
    {59, "mclaren_570s_gt4", "McLaren 570S GT4", 7600, false},
    {60, "mercedes_amg_gt4", "Mercedes-AMG GT4", 7000, false},
    {61, "porsche_718_cayman_gt4_mr", "Porsche 718 Cayman GT4 MR", 7800, false},
    {80, "audi_r8_lms_gt2", "Audi R8 LMS GT2", 8650, false},
    {82, "ktm_xbow_gt2", "KTM X-Bow GT2", 7500, false},
    {83, "maserati_mc20_gt2", "Maserati MC20 GT2", 8000, false},
    {84, "mercedes_amg_gt2", "Mercedes-AMG GT2", 7500, false},
    {85, "porsche_991ii_gt2_rs_cs_evo", "Porsche 911 GT2 RS CS Evo", 7250, false},
    {86, "porsche_935", "Porsche 935", 7250, false},
}};
// clang-format on
static_assert(std::ranges::is_sorted(models, {}, &AccCarModel::number));

using Names = std::pair<std::string_view, std::string_view>;

// The underscore is part of the prefix: "bmw_m4_gt3" gives "bmw", a bare "bmw" gives nothing. No
// prefix is the beginning of another, so the order of the rows does not matter, unlike in the
// table of classes.
constexpr std::array<Names, 19> brands{{
    {"porsche_", "porsche"},
    {"mercedes_", "mercedes"},
    {"ferrari_", "ferrari"},
    {"audi_", "audi"},
    {"lamborghini_", "lamborghini"},
    {"mclaren_", "mclaren"},
    {"nissan_", "nissan"},
    {"bmw_", "bmw"},
    {"bentley_", "bentley"},
    {"amr_", "astonmartin"},
    {"jaguar_", "jaguar"},
    {"lexus_", "lexus"},
    {"honda_", "honda"},
    {"alpine_", "alpine"},
    {"chevrolet_", "chevrolet"},
    {"ginetta_", "ginetta"},
    {"ktm_", "ktm"},
    {"maserati_", "maserati"},
    {"ford_", "ford"},
}};

// The first word found anywhere in the id decides: "porsche_992_gt3_cup" is a cup car.
constexpr std::array<Names, 12> classes{{
    {"gt4", "GT4"},
    {"gt2", "GT2"},
    {"935", "GT2"},
    {"cup", "GTC"},
    {"challenge", "GTC"},
    {"huracan_st", "GTC"},
    {"m2_cs", "TCX"},
    {"tcx", "TCX"},
    {"gt3", "GT3"},
    {"r8_lms", "GT3"},
    {"gallardo_rex", "GT3"},
    {"jaguar_g3", "GT3"},
}};

}

// A view of the table itself, in ascending order of number, not a copy.
std::span<const AccCarModel> acc_car_models() { return models; }

// The binary search relies on the order asserted below the table. It finds the first entry not
// below the number, which may be a different one because the numbers have gaps: 54 lands on 55,
// fails the comparison and gives nothing. A number above 86 lands on the end, which is tested
// before the entry is read.
std::optional<std::string_view> acc_car_model_key(std::uint32_t number) {
    const auto model = std::ranges::lower_bound(models, number, {}, &AccCarModel::number);
    return model != models.end() && model->number == number ? std::optional(model->id) : std::nullopt;
}

// Goes through the table from the front, since it is sorted by number and not by id. The id must
// match exactly, case included; otherwise the result is null, which callers have to check.
const AccCarModel* canonical_content_lookup(std::string_view id) {
    const auto model = std::ranges::find(models, id, &AccCarModel::id);
    return model != models.end() ? &*model : nullptr;
}

// An unknown id is refused, and so is a known one whose entry does not accept other names.
bool content_key_accepted(std::string_view id) {
    const AccCarModel* model = canonical_content_lookup(id);
    return model && model->other_names_accepted;
}

// A known id takes its name from the table, as the id lacks details such as the hyphen in
// "Mercedes-AMG GT3". Any other is split at its underscores, so "my_new_car" is put together from
// three words with single spaces and none in front.
std::string acc_car_display_name(std::string_view id) {
    if (const AccCarModel* model = canonical_content_lookup(id)) return std::string(model->display_name);
    const std::string spaced = replace_all(id, "_", " ");
    std::string name;
    for (const std::string_view word : words(spaced))
        name.append(name.empty() ? "" : " ").append(capitalised(word));
    return name;
}

// Compares the id as it is, without lowering it first as acc_car_class does, so the prefix has to
// be in lower case.
std::optional<std::string_view> car_brand_of_model(std::string_view id) {
    const auto brand =
        std::ranges::find_if(brands, [&](const Names& row) { return id.starts_with(row.first); });
    return brand != brands.end() ? std::optional(brand->second) : std::nullopt;
}

// The order of the rows settles ids with several matches: "audi_r8_lms_gt2" meets "gt2" before
// "r8_lms" and is GT2, whereas "audi_r8_lms_evo" gets as far as "r8_lms" and is GT3. A new row
// therefore belongs above every more general one. The result points into the table, not into the
// lowered copy, which ends with the call.
std::optional<std::string_view> acc_car_class(std::string_view id) {
    const std::string lowered = lower(id);
    const auto row = std::ranges::find_if(
        classes, [&](const Names& each) { return lowered.find(each.first) != std::string::npos; });
    return row != classes.end() ? std::optional(row->second) : std::nullopt;
}

}
