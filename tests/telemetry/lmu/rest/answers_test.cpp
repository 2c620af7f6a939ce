/*
 * Feeds hand-written JSON to the functions that read the game's web answers. They share one habit:
 * a value of the wrong type or outside its range is left out, and the rest of the answer is still
 * used. Most cases therefore mix good and bad entries in one text and check which survive. The
 * expected numbers show the units and the arithmetic, such as energy per lap as a fraction and
 * disc thickness in metres.
 */
#include "telemetry/lmu/rest/answers.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::lmu;

namespace {

Json json(std::string_view text) { return parse_json(text).value(); }

TEST(LmuAnswers, standings_in_any_wrapping) {
    // Of three entries the bare text is dropped. The first row shows trimming, a number turned
    // into text and a blank full team name giving way to the team name. The second survives
    // without values, since 1.5 is above a full share and 1 is not true.
    const Json rows =
        json(R"([{"slotID":3,"player":true,"driverName":" Ann ","carNumber":7,"fullTeamName":"   ",
        "teamName":"Sevens","veFraction":0.5},{"slotID":"x","veFraction":1.5,"player":1},"odd"])");
    // The rows are found both as a bare array and inside an object, whatever else stands beside
    // them.
    for (const Json& answer : {rows, Json{{"count", 2}, {"rows", rows}}}) {
        const StandingRows read = standing_rows(answer);
        ASSERT_EQ(read.size(), 2U);
        EXPECT_EQ(read[0].slot, 3U);
        EXPECT_TRUE(read[0].is_player);
        EXPECT_EQ(read[0].driver, "Ann");
        EXPECT_EQ(read[0].car_number, "7");
        EXPECT_EQ(read[0].team, "Sevens");
        EXPECT_EQ(read[0].energy, 0.5F);
        EXPECT_FALSE(read[1].slot || read[1].energy || read[1].is_player || read[1].driver);
    }
    for (const char* nothing : {"{}", "7", "null", R"({"a":"b"})"})
        EXPECT_TRUE(standing_rows(json(nothing)).empty());
}

TEST(LmuAnswers, condition_of_four_wheels_or_none) {
    // Wheels are recognised under long and short names in either case and come out as front left,
    // front right, rear left, rear right. Three values, or a 2 among shares, give no wheels at
    // all; here the text preserves what could not be used.
    const VehicleCondition read = vehicle_condition(
        json(R"({"tireCondition":{"FrontLeft":0.9,"fr":0.8,"RL":0.7,"rearright":0.6},"brakeCondition":[1,1,1],
                 "suspensionDamage":[0,0,0,2],"vehicleDamage":"none"})"));
    EXPECT_EQ(read.tyres, (Wheels{0.9F, 0.8F, 0.7F, 0.6F}));
    EXPECT_FALSE(read.brakes || read.suspension_damage);
    EXPECT_EQ(
        read.text,
        R"(brakeCondition=[1.000,1.000,1.000] suspensionDamage=[0.000,0.000,0.000,2.000] vehicleDamage="none")");
    EXPECT_EQ(vehicle_condition(json("[]")).text, "");
    // The search goes into nested objects and arrays and passes over 1, 2, 3, 4, which are no
    // thicknesses in metres. A single implausible value, 0.2, is enough to reject four.
    EXPECT_EQ(disc_thickness(json(R"({"a":[1,2,3,4],"b":[{"c":[0.03,0.03,0.02,0.02]}]})")),
              (Wheels{0.03F, 0.03F, 0.02F, 0.02F}));
    EXPECT_EQ(disc_thickness(json(R"([0.03,0.03,0.02,0.2])")), std::nullopt);
}

TEST(LmuAnswers, energy_that_the_pit_menu_offers) {
    const auto offered = [](const std::string& text) {
        return energy_in_pit_menu(
            Json{{"menu",
                  {{{"name", "FUEL 80% 9 laps"}},
                   {{"name", " Virtual Energy:"}, {"settings", {"5% 0.4 laps", text}}}}}});
    };
    // The share is divided by its laps: 0.62 / 5.0 = 0.124. The fuel row has percent and laps too
    // but must not be counted.
    EXPECT_FLOAT_EQ(*offered("62% 5.0 laps"), 0.124F);
    // Without a lap count the 62% is unusable, leaving 0.05 / 0.4 = 0.125.
    EXPECT_FLOAT_EQ(*offered("62% laps"), 0.125F);  // then the other offer is the largest
    EXPECT_EQ(energy_in_pit_menu(json(R"([{"name":"FUEL 80% 9 laps"}])")), std::nullopt);
}

TEST(LmuAnswers, energy_that_the_laps_have_used) {
    const auto used = [](std::string_view laps) { return energy_used(Json{{"Ann", json(laps)}}, "Ann"); };
    // The laps are put in order first: 0.50, 0.44, 0.39 give uses of 0.06 and 0.05, on average
    // 0.055.
    EXPECT_NEAR(*used(R"([{"lap":12,"ve":0.39},{"lap":10,"ve":0.50},{"lap":11,"ve":0.44}])"), 0.055, 1e-6);
    // Lap 5 is missing, so the drop from 0.8 to 0.1 is no single lap and only 0.9 - 0.8 counts.
    EXPECT_NEAR(*used(R"([{"lap":3,"ve":0.9},{"lap":4,"ve":0.8},{"lap":6,"ve":0.1}])"), 0.1, 1e-6);
    // A pit stop, or a change of stint below, may alter the energy between two laps, so such a
    // pair says nothing about use.
    EXPECT_EQ(used(R"([{"lap":3,"ve":0.9},{"lap":4,"ve":0.8,"pit":true}])"), std::nullopt);
    EXPECT_EQ(used(R"([{"lap":3,"ve":0.9,"stint":1},{"lap":4,"ve":0.8,"stint":2}])"), std::nullopt);
    EXPECT_EQ(used(R"([{"lap":-1,"ve":0.9},{"lap":0,"ve":"0.8"},7])"), std::nullopt);
    EXPECT_EQ(energy_used(json("[]"), "Ann"), std::nullopt);
}

TEST(LmuAnswers, weather_by_session_and_node) {
    const WeatherReport read = weather_report(json(R"({"RACE":{
        "START":{"WNV_RAIN_CHANCE":{"currentValue":140},"WNV_SKY":{"stringValue":"Light Drizzle"},
                 "WNV_TEMPERATURE":{"currentValue":21}},
        "NODE_25":{"WNV_RAIN_CHANCE":{"currentValue":"9"}},
        "NODE_50":{"WNV_RAIN_CHANCE":{"currentValue":10},"WNV_SKY":{"stringValue":"Heavy rain & storm"}}}})"));
    // The chance of 140 is limited to 100 in the table, while the text further down still shows
    // what the game sent. Row 2 is the race, and its columns run from the start through the nodes.
    EXPECT_EQ(read.table[2][0]->rain_chance, 100);
    EXPECT_EQ(read.table[2][0]->sky, 1);
    EXPECT_EQ(read.table[2][2]->sky, 5);
    // The chance of NODE_25 is text, not a number, so the node stays empty and is not among the
    // two counted.
    EXPECT_FALSE(read.table[2][1] || read.table[0][0]);
    EXPECT_EQ(read.text, "2 nodes, max rain chance Some(140), temperature Some(21)..Some(21)");
}

TEST(LmuAnswers, garage_settings_in_clicks) {
    const GarageValues read = garage_values(json(R"({"carSetup":{"garageValues":{
        "two":{"minValue":0,"maxValue":2,"value":1,"stringValue":"On"},
        "three":{"minValue":0,"maxValue":3,"value":1,"stringValue":" 2 deg "},
        "fixed":{"minValue":0,"maxValue":9,"value":1,"stringValue":"Fixed"},
        "locked":{"minValue":0,"maxValue":9,"value":1,"available":false},
        "odd":{"minValue":5,"maxValue":1,"value":5},
        "none":{"minValue":0,"maxValue":1.5,"value":0}}}})"));
    // The game's maximum is one past the last click: 2 leaves clicks 0 and 1, and 3 leaves 0 to 2.
    // The last flag is set for the setting with just two positions.
    EXPECT_EQ(read.at("two"), (GarageValue{"On", 0, 1, 1, true}));
    EXPECT_EQ(read.at("three"), (GarageValue{"2 deg", 0, 2, 1, false}));
    EXPECT_TRUE(read.at("fixed").is_fixed && read.at("locked").is_fixed);
    // A maximum below the minimum is raised to it, so the range is never reversed here. The 1.5 of
    // "none" is no whole click and drops that setting.
    EXPECT_EQ(read.at("odd").max, 5);
    EXPECT_FALSE(read.contains("none"));
    EXPECT_EQ(clamp_param_index(7, read.at("three")), 2);
}

TEST(LmuAnswers, garage_texts_with_their_units) {
    EXPECT_EQ(parse_kpa_value("180 kPa"), 180);
    // The unit is required, and the pressure must be finite and above zero.
    for (const char* text : {"180", "0 kPa", "-3kPa", "inf kPa", "kPa", ""})
        EXPECT_FALSE(parse_kpa_value(text)) << text;
    EXPECT_FLOAT_EQ(*parse_disc_thickness("32 mm"), 0.032F);
    EXPECT_FLOAT_EQ(*parse_disc_thickness(" 3.2cm "), 0.032F);
    EXPECT_FLOAT_EQ(*parse_disc_thickness("0.03 m"), 0.03F);
    // With the unit applied, 3 mm is too thin and 32 cm too thick for a disc; a bare 32 could mean
    // either and is refused.
    for (const char* text : {"32", "3 mm", "32 cm", "x mm"}) EXPECT_FALSE(parse_disc_thickness(text)) << text;
}

TEST(LmuAnswers, find_the_folder_that_a_car_is_installed_in) {
    const auto folder = [](std::string_view file) {
        GarageSummary summary;
        summary.car.emplace().vehFile = file;
        return summary.install_folder();
    };
    // The folder is the first name after "vehicles", found in either case and with either slash;
    // doubled slashes are skipped. If nothing follows, there is no folder.
    EXPECT_EQ(folder(R"(C:\Game\Installed\vehicles\\Porsche_963\1.0\a.veh)"), "Porsche_963");
    EXPECT_EQ(folder("/game/VEHICLES/Oreca"), "Oreca");
    EXPECT_EQ(folder("/game/vehicles/"), std::nullopt);
}

}
