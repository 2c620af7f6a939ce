/*
 * Checks what is remembered about the car in the garage and about brake bias. A visit carries a
 * generation, and data stored under an outdated one is refused, so late results cannot reach
 * another car or session. Settings are looked up by car name or by model. Bias points wait in
 * memory until the car's folder names its model, and then go to a JSON file that a later run can
 * read.
 */
#include "telemetry/lmu/garage/garage.h"

#include "base/log.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

using namespace telemetry;
using namespace telemetry::lmu;
namespace fs = std::filesystem;

namespace {

std::string text_of(const fs::path& path) {
    // A missing file yields an empty string, so the comparison fails with a readable message
    // instead of an exception.
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(LmuGarage, drops_what_comes_for_another_car_or_session) {
    Garage garage;
    const auto first = garage.sit_down(" Blue 7 ", "Hyper", 1);
    const GarageVisit visit{.car = "Blue 7", .generation = first->generation};
    const auto set_pressures = [](LoadedCar& car) {
        car.cold_pressures = Wheels{1, 2, 3, 4};
        car.fixed_setup_race = true;
    };
    EXPECT_TRUE(garage.store(visit, set_pressures));
    // Neither the spaces around the name nor another class starts a new generation; the pressures
    // stay and only the class is renewed.
    EXPECT_EQ(garage.sit_down("Blue 7", "GT3", 1)->generation, visit.generation);
    EXPECT_EQ(garage.sit_down("Blue 7", "GT3", 1)->cold_pressures, (Wheels{1, 2, 3, 4}));
    EXPECT_TRUE(garage.sit_down("Blue 7", "GT3", 1)->fixed_setup);
    EXPECT_EQ(garage.loaded(" Blue 7")->scoring_class, "GT3");
    EXPECT_FALSE(garage.loaded(""));

    // Session 2 begins a new generation for the same car, which clears the pressures and makes the
    // old visit worthless for store().
    EXPECT_FALSE(garage.sit_down("Blue 7", "GT3", 2)->cold_pressures);
    EXPECT_FALSE(garage.sit_down("Blue 7", "GT3", 2)->fixed_setup);
    EXPECT_FALSE(garage.store(visit, set_pressures));
    const GarageVisit loaded = garage.note_vehicle_in("Red 9");
    EXPECT_FALSE(garage.loaded("Blue 7"));
    EXPECT_TRUE(garage.is_current(loaded.generation));
    EXPECT_TRUE(garage.store(loaded, set_pressures));
    garage.leave();
    EXPECT_FALSE(garage.is_current(loaded.generation));
}

TEST(LmuGarage, finds_the_settings_of_a_car_by_name_or_model) {
    Garage garage;
    garage.store_values(" Team WRT 2025 #46:LMGT3 ", {{"a", {}}});
    garage.store_values("bmw_m4_gt3", {{"b", {}}, {"c", {}}});
    EXPECT_EQ(garage.values_of("Team WRT 2025 #46:LMGT3")->size(), 1U);
    // Car #31 has no entry of its own and falls back to the model's, told apart by its two
    // settings against the one of #46.
    EXPECT_EQ(garage.values_of("Team WRT 2025 #31:LMGT3")->size(), 2U);
    EXPECT_EQ(garage.values_of("Ferrari AF Corse 2024 #50:LMH"), nullptr);
}

struct LmuBias : testing::Test {
    LogCapture log;
    fs::path file = fs::path(testing::TempDir()) / "lmu_brake_bias_points.json";
    // Removes a file as well as the directory that one test puts in its place, and accepts that
    // neither exists.
    ~LmuBias() override { fs::remove_all(file); }
};

TEST_F(LmuBias, points_wait_until_the_model_is_known_and_then_stay) {
    Garage garage(file);
    const GarageVisit visit = garage.note_vehicle_in("Blue 7");
    EXPECT_TRUE(garage.store_setup_pair(visit, GarageValue{.text = "56.0:44.0", .current = 14}, {}));
    // The shares add up to 99, so this pair is accepted for the garage but leaves no bias point:
    // click 15 is absent from the file.
    EXPECT_TRUE(garage.store_setup_pair(visit, GarageValue{.text = "56.0:43.0", .current = 15}, {}));
    EXPECT_FALSE(fs::exists(file));
    EXPECT_TRUE(garage.store_folder("Blue 7", "Porsche_963"));
    EXPECT_EQ(text_of(file), R"({"porsche_963":{"14":56.0}})");

    // A difference of 0.04 leaves the known 56.0 standing, while 56.06 replaces it below. Points
    // read back come in the order of their clicks.
    garage.bias_points.record("porsche_963", {{14, 56.04F}});
    EXPECT_EQ(text_of(file), R"({"porsche_963":{"14":56.0}})");
    garage.bias_points.record("porsche_963", {{14, 56.06F}, {9, 50}});
    EXPECT_EQ(BrakeBiasPoints(file).of("porsche_963"), (std::vector<BrakeBiasPoint>{{9, 50}, {14, 56.06F}}));
}

TEST_F(LmuBias, a_broken_file_is_moved_aside) {
    for (const char* broken : {"{", R"({"a":[1]})", R"({"a":{"x":50}})"}) {
        // The temporary stream closes at the end of this statement, so the text is on disk before
        // the points are read.
        std::ofstream(file) << broken;
        BrakeBiasPoints points(file);
        points.record("b", {{1, 50}});
        EXPECT_EQ(text_of(file), R"({"b":{"1":50.0}})");
        const fs::path aside = fs::path(file).replace_extension("json.bad");
        EXPECT_EQ(text_of(aside), broken);
        fs::remove(aside);
    }
}

TEST_F(LmuBias, a_file_that_cannot_be_read_is_left_alone) {
    // A directory under the file's name makes reading fail without being broken content. The
    // points then live in memory only, and the directory is not moved aside.
    fs::create_directory(file);
    BrakeBiasPoints points(file);
    points.record("b", {{1, 50}});
    EXPECT_EQ(points.of("b").size(), 1U);
    EXPECT_TRUE(fs::is_directory(file));
    EXPECT_TRUE(log.has("not saved in this run"));
}

TEST_F(LmuBias, is_a_click_and_two_shares_of_a_hundred) {
    // Rounded shares may miss a hundred slightly: 56.0 and 44.4 make 100.4 and pass, 56.0 and 43.0
    // make 99 and do not. A sum of 100 does not help -1 and 101.
    EXPECT_EQ(parse_lmu_bias_value(" 14 //56.0 %:44.4"), (BrakeBiasPoint{14, 56}));
    for (const char* text :
         {"14//56.0:43.0", "56.0:44.0", "x//56:44", "14//56", "14//-1:101", "14//nan:44", ""})
        EXPECT_FALSE(parse_lmu_bias_value(text)) << text;
}

}
