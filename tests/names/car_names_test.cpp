/*
 * Checks how the many spellings of a car become one name to show and one key to store. Simulators
 * add start numbers, team names, years and prefixes, and some name an entry by its team instead of
 * its car. The keys lead on to the tables of figures, brands and classes. A name that no rule
 * knows mostly comes back as it was or gives nothing, so that it is not taken for another model.
 */
#include "names/acc_car_models.h"
#include "names/lmu_cars.h"
#include "names/stored_names.h"

#include <gtest/gtest.h>

#include <type_traits>

using namespace names;

namespace {

TEST(CarNames, lose_what_a_simulator_adds) {
    // One number at the end is cut, and only one: "#91 #7" keeps "#91". It has to be digits after
    // the sign, so "#A1" and a bare "#" stay. The words of a custom team go from either end with a
    // year of four digits, and the five of 20233 do not match. A number that stood before those
    // words stays.
    const std::pair<const char*, const char*> cases[] = {
        {" Porsche 911 GT3 R #91", "Porsche 911 GT3 R"},
        {"Porsche 911 GT3 R #91 #7", "Porsche 911 GT3 R #91"},
        {"Car #A1", "Car #A1"},
        {"Car #", "Car #"},
        {"Ferrari 296 GT3 Custom Team 2024", "Ferrari 296 GT3"},
        {"Custom Team 2023 BMW M4 GT3", "BMW M4 GT3"},
        {"Custom Team 20233 BMW M4 GT3", "Custom Team 20233 BMW M4 GT3"},
        {"Car #12 Custom Team 2024", "Car #12"},
    };
    for (const auto& [name, shown] : cases) EXPECT_EQ(normalize_car_display_name(name), shown);
}

TEST(CarKeys, are_the_model_ids_of_the_cars_that_simulators_share) {
    // The "evo" is dropped for some models and kept for others, as the Aston Martin and the Honda
    // show, so no general rule can cut it. Names outside the shared models come back unchanged,
    // even with their blanks and capitals, like "Audi R8 GT4".
    const std::pair<const char*, const char*> cases[] = {
        {"audi_r8_gt4", "audi_r8_gt4"},
        {"Audi R8 LMS", "audi_r8_lms"},
        {"Mercedes-AMG GT3", "mercedes_amg_gt3"},
        {"Audi R8 GT4", "Audi R8 GT4"},
        {"amr_v8_vantage_gt3_evo", "amr_v8_vantage_gt3"},
        {"honda_nsx_gt3_evo", "honda_nsx_gt3_evo"},
        {"BMW M4 GT3 EVO", "bmw_m4_gt3"},
        {"BMW_M4_LMGT3_2023", "bmw_m4_gt3"},
        {"Ferrari_296GT3_2023", "ferrari_296_gt3"},
        {"Mercedes_AMGGT3Evo_2025", "mercedes_amg_gt3"},
        {"Team WRT 2024 #46:LMGT3", "bmw_m4_gt3"},
        {"Lamborghini Huracán", "lamborghini_huracan_gt3_evo2"},
        {"ks_ferrari_488_gt3", "ks_ferrari_488_gt3"},
        {"Ferrari 296 GTB", "Ferrari 296 GTB"},
        {"Ford Mustang 2015", "Ford Mustang 2015"},
        {"", ""},
    };
    for (const auto& [name, key] : cases) EXPECT_EQ(canonical_content_key(name), key);
}

// The words that tell the entries of one simulator apart must not catch another model's name.
TEST(CarKeys, a_model_written_with_blanks_and_capitals_is_the_same_model) {
    for (const char* id :
         {"bmw_m6_gt3", "bentley_continental_gt3_2018", "ferrari_488_gt3_evo", "ford_mustang_gt3",
          "jaguar_g3", "lamborghini_huracan_gt3", "lamborghini_huracan_gt3_evo",
          "lamborghini_huracan_gt3_evo2", "lexus_rc_f_gt3", "mclaren_720s_gt3", "mclaren_720s_gt3_evo",
          "mercedes_amg_gt3_evo", "porsche_991ii_gt3_r", "porsche_992_gt3_r", "amr_v8_vantage_gt3",
          "nissan_gt_r_gt3_2018"}) {
        std::string shown(id);
        // Makes "JAGUAR G3" out of "jaguar_g3". The id must survive the way there and back, also
        // where one id is the beginning of another, as with the three Huracáns.
        for (char& c : shown) c = c == '_' ? ' ' : static_cast<char>(std::toupper(c));
        EXPECT_EQ(canonical_content_key(shown), id);
    }
}

TEST(CarKeys, an_entry_of_le_mans_is_its_model) {
    // The season is part of the answer: Iron Lynx drove a Lamborghini in 2024 and a Mercedes in
    // 2025. A car that is no such entry still gets a key here, with blanks and accents folded,
    // while lmu_car_model and lmu_car_name below return nothing for it.
    const std::pair<const char*, const char*> cases[] = {
        {"Ferrari AF Corse 2024 #50:LMH", "ferrari_499p"},
        {"AWA Racing 2025 #17", "oreca_07_lmp2"},
        {"United Autosports 2023 #22:LMP2", "oreca_07_lmp2"},
        {"United Autosports 2024 #59:LMGT3", "mclaren_720s_gt3_evo"},
        {"Iron Lynx 2024 #60:LMGT3", "lamborghini_huracan_gt3_evo2"},
        {"Iron Lynx 2025 #61:LMGT3", "mercedes_amg_gt3"},
        {"corvette_c8r", "corvette_c8r"},
        {"Citroën 2CV", "citroen_2cv"},
    };
    for (const auto& [name, id] : cases) EXPECT_EQ(car_class_key(name), id);
    EXPECT_EQ(lmu_car_model("Porsche_963_2023"), "porsche_963");
    EXPECT_EQ(lmu_car_name("Porsche_963_2023"), "Porsche 963");
    EXPECT_EQ(lmu_car_name("Iron Lynx 2025 #61:LMGT3"), "Mercedes-AMG GT3");
    EXPECT_EQ(lmu_car_name("Citroën 2CV"), std::nullopt);
    EXPECT_EQ(lmu_car_model("Citroën 2CV"), std::nullopt);
}

TEST(AccCars, know_their_figures) {
    ASSERT_NE(canonical_content_lookup("mclaren_720s_gt3"), nullptr);
    EXPECT_EQ(canonical_content_lookup("mclaren_720s_gt3")->max_rpm, 7700U);
    // The lookup wants the exact key, and one capital letter is enough to miss it. The line after
    // the next shows that having figures does not make a key accepted.
    EXPECT_EQ(canonical_content_lookup("McLaren_720s_gt3"), nullptr);
    EXPECT_NE(canonical_content_lookup("porsche_935"), nullptr);
    EXPECT_FALSE(content_key_accepted("porsche_935"));
}

TEST(StoredNames, come_in_the_forms_of_the_tables) {
    EXPECT_EQ(names::TrackName{"Spa-Francorchamps"}.folded(), "spa");
    const names::CarName car{"Audi R8 LMS #12"};
    EXPECT_EQ(car.display_name(), "Audi R8 LMS");
    EXPECT_EQ(car.key(), "audi_r8_lms");
    EXPECT_EQ(car.display_name_of_key(), "Audi R8 LMS");
    // Car and track names are types of their own, so that the compiler rejects one in the place of
    // the other, and a raw track name where a plain text is wanted.
    static_assert(!std::is_convertible_v<names::CarName, names::TrackName>);
    static_assert(!std::is_convertible_v<names::TrackName, std::string_view>);
}

TEST(AccCarModels, are_known_by_number_and_by_id) {
    EXPECT_EQ(acc_car_model_key(0), "porsche_991_gt3_r");
    EXPECT_EQ(acc_car_model_key(86), "porsche_935");
    // Numbers between the known ones, the one after 86 and a huge one give nothing instead of a
    // neighbour.
    for (const std::uint32_t number : {37U, 54U, 81U, 87U, 4'000'000'000U})
        EXPECT_EQ(acc_car_model_key(number), std::nullopt) << number;

    EXPECT_EQ(acc_car_display_name("porsche_991ii_gt3_r"), "Porsche 911 II GT3 R");
    EXPECT_EQ(acc_car_display_name("Porsche_991_GT3_R"), "Porsche 991 GT3 R");
    // Without an entry in a table the name is made from the words of the id, and the empty word
    // between two underscores leaves no second blank.
    EXPECT_EQ(acc_car_display_name("a__b"), "A B");
    EXPECT_EQ(car_brand_of_model("amr_v8_vantage_gt4"), "astonmartin");
    EXPECT_EQ(car_brand_of_model("bmw_m4_lmgt3_evo"), "bmw");
    EXPECT_EQ(car_brand_of_model("porsche"), std::nullopt);
}

TEST(AccCarModels, have_a_class) {
    // Two of the GT3 cars have no "gt3" in their ids, so the class cannot come from the id's text
    // alone.
    const struct {
        const char *id, *car_class;
    } cars[] = {{"porsche_991ii_gt3_cup", "GTC"}, {"mercedes_amg_gt4", "GT4"}, {"audi_r8_lms_gt2", "GT2"},
                {"bmw_m2_cs_racing", "TCX"},      {"jaguar_g3", "GT3"},        {"audi_r8_lms", "GT3"}};
    for (const auto& [id, car_class] : cars) EXPECT_EQ(acc_car_class(id), car_class) << id;
    EXPECT_EQ(acc_car_class("mazda_mx5"), std::nullopt);
}

}
