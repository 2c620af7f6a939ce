/*
 * Checks the JSON setup export from finding a template to the text on disk. The fixture exports a
 * setup into a made-up game folder, and tests compare the raw text or read it back into an
 * AccSetup. A driver's file found there supplies what the setup does not manage, while files that
 * are broken or belong to another car are passed over. Other tests call the composing step
 * directly to pin pads, bias and ride heights without touching the disk.
 */
#include "base/text.h"
#include "has_pattern.h"
#include "setups/cars/brake_bias.h"
#include "setups/drivers_folders.h"

namespace setups {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// As the game writes them, with two keys of another version
const std::string own_file = replace_all(R"({
	"carName": "porsche_992_gt3_r", "comment": {"by": ["me"]}, "comment": 2,
	"basicSetup": {
		"tyres": {"tyreCompound": 0, "tyrePressure": [ 54, 54, 44, 44 ]},
		"alignment": {"camber": [ 0, 0, 0, 0 ], "toe": [ 26, 26, 52, 52 ],
			"staticCamber": [ -4.2313332557678223, -4.25, -4, -4.0 ],
			"toeOutLinear": [ -9.0452544100116938e-05, 1e-7, 1.5e16, -0.0 ],
			"casterLF": 30, "casterRF": 30, "steerRatio": 5},
		"electronics": {"tC1": 4, "tC2": 4, "abs": 3, "eCUMap": 7, "fuelMix": 0, "telemetryLaps": 10},
		"strategy": {"fuel": 60, "nPitStops": 0, "tyreSet": 2, "frontBrakePadCompound": 1,
			"rearBrakePadCompound": 1, "fuelPerLap": 3}
	},
	"advancedSetup": {
		"mechanicalBalance": {"aRBFront": 4, "aRBRear": 3, "wheelRate": [ 4, 4, 3, 3 ],
			"bumpStopRateUp": [ 9, 9, 7, 7 ], "bumpStopRateDn": [ 0, 0, 10, 10 ],
			"bumpStopWindow": [ 8, 8, 20, 20 ], "brakeTorque": 20, "brakeBias": 30},
		"dampers": {"bumpSlow": [ 10, 10, 10, 10 ], "bumpFast": [ 2, 2, 2, 2 ],
			"reboundSlow": [ 8, 8, 8, 8 ], "reboundFast": [ 6, 6, 6, 6 ]},
		"aeroBalance": {"rideHeight": [ 0, 9, 8, 17 ], "splitter": 0, "rearWing": 12, "brakeDuct": [ 3, 2 ]},
		"drivetrain": {"preload": 12, "unknownKey": true}
	},
	"trackBopType": 35
})",
                                         "\n", "\r\n");

struct AccExport : DriversFolders {
    AccExport() : DriversFolders(names::GameKind::ACC, porsche_at_spa(), "Spa") {}

    AccSetup exported(VariantKey variant = race_dry) {
        return acc_setup_from_json(exported_text(variant)).value();
    }
};

TEST_F(AccExport, AFileLiesWhereTheGarageListsIt) {
    const WrittenSetup written = export_setup().value();
    EXPECT_TRUE(written.changed);
    EXPECT_THAT(written.path.string(), testing::EndsWith("/Documents/Assetto Corsa Competizione/Setups/"
                                                         "porsche_992_gt3_r/Spa/Corvex Race Dry 24C.json"));
    const std::string text = text_of(written.path);
    // The fixed size shows up any change in keys or number format that the spot checks below do
    // not cover.
    EXPECT_EQ(text.size(), 2060U);
    EXPECT_THAT(text, testing::StartsWith(
                          "{\n  \"carName\": \"porsche_992_gt3_r\",\n  \"basicSetup\": {\n    \"tyres\""));
    const auto [car, basic, advanced, bop] = acc_setup_from_json(text).value();
    EXPECT_THAT(basic.tyres.tyre_pressure, ElementsAre(57, 57, 52, 52));
    EXPECT_EQ(advanced.mechanical_balance.brake_bias, 70);
    EXPECT_EQ(advanced.aero_balance.rear_wing, 12);
    EXPECT_THAT(advanced.aero_balance.ride_height, ElementsAre(10, 11, 20, 18));
    EXPECT_EQ(basic.strategy.fuel, 68);
    EXPECT_EQ(basic.electronics.tc1, 4);
    EXPECT_EQ(advanced.mechanical_balance.brake_torque, 20);
    EXPECT_EQ(basic.strategy.front_brake_pad_compound, 0);

    // A known old time makes a needless rewrite visible: the second export has the same content
    // and must leave the file alone.
    fs::last_write_time(written.path, long_ago);
    EXPECT_FALSE(export_setup()->changed);
    EXPECT_EQ(fs::last_write_time(written.path), long_ago);
    EXPECT_TRUE(log.has("CVX-4226"));
}

TEST_F(AccExport, WhatWeDoNotManageIsTheDriversOwn) {
    // 35 occurs once in the text, as the trackBopType, so that number tells which file was used as
    // the template. The file cut after 500 characters is no longer valid JSON, and the one with
    // our own name prefix must not be taken for the driver's.
    save("older.json", replace_all(own_file, "35", "1"));
    save("mine.json", own_file);
    save("cut short.json", own_file.substr(0, 500));
    save("copied from another car.json", replace_all(own_file, "porsche_992_gt3_r", "bmw_m4_gt3"));
    save("Corvex-Best Race Dry 18C.json", replace_all(own_file, "35", "2"));
    const std::string text = exported_text();
    EXPECT_EQ(log.count("Passing over a template"), 1U);
    EXPECT_THAT(text, HasSubstr("\"trackBopType\": 35\n}"));
    // Floats are written with the fewest digits that read back to the same value, so the last
    // digit of the first camber goes. Whole numbers gain ".0", and the zero below keeps its sign.
    EXPECT_THAT(text, HasSubstr("-4.231333255767822,\n        -4.25,\n        -4.0,"));
    EXPECT_THAT(text, HasSubstr("-0.00009045254410011694,\n        1e-7,\n        1.5e+16,\n        -0.0\n"));
    // Keys that the template lacks are written with defaults: an empty list here, zeros for
    // rodLength.
    EXPECT_THAT(text, HasSubstr("\"pitStrategy\": [],\n      \"fuelPerLap\": 3.0\n"));
    EXPECT_THAT(text, HasSubstr("\"telemetryLaps\": 10"));
    EXPECT_THAT(text, HasSubstr("\"rodLength\": [\n        0.0,"));
    EXPECT_THAT(text, Not(HasPattern("unknownKey|comment")));
    EXPECT_EQ(text_of(folder() / "mine.json"), own_file);
}

TEST_F(AccExport, ABadTemplateIsPassedOverAndRefusedWhenHandedIn) {
    const auto with = [](std::string_view from, std::string_view to) {
        return replace_all(own_file, from, to);
    };
    const std::size_t basic = own_file.find("\"basicSetup\""), end = own_file.find("\"trackBopType\"");
    // Builds the same file as a bare list of values in the right order. A reader that fills
    // structs by position could accept it, so it has to be refused explicitly.
    std::string as_a_list = "[\"porsche_992_gt3_r\", " + own_file.substr(basic, end - basic) + "35]";
    for (const char* key : {"\"basicSetup\":", "\"advancedSetup\":"})
        as_a_list = replace_all(as_a_list, key, "");
    // In turn: a byte order mark, a repeated known key, a float for a whole number, three
    // pressures for four wheels, a key in the wrong case, text after the end, and the list. Each
    // one is skipped in a search but is an error when named as the template.
    for (const std::string& bad : {"\xEF\xBB\xBF" + own_file, with("\"tC1\": 4", "\"tC1\": 4, \"tC1\": 4"),
                                   with("\"tC1\": 4", "\"tC1\": 2.0"), with("54, 54, 44, 44", "54, 54, 44"),
                                   with("carName", "CarName"), own_file + "x", as_a_list}) {
        const Path file = save("bad.json", bad);
        EXPECT_EQ(find_export_template(place), std::nullopt) << bad;
        EXPECT_THAT(
            export_with(file).error().text,
            testing::StartsWith("ACC auto-export failed: Failed to load template: Failed to parse /"));
    }
    // One byte over the limit of 50 * 1024 * 1024.
    fs::resize_file(folder() / "bad.json", 52'428'801);
    EXPECT_THAT(export_with(folder() / "bad.json").error().text,
                HasSubstr("is 52428801 bytes; limit is 52428800 bytes"));
    // This has to come before the export below, which succeeds and adds a file to the folder.
    EXPECT_THAT(names_in(folder()), ElementsAre("bad.json"));

    // A template that does not exist is only logged and the export goes on, unlike one that exists
    // but cannot be read.
    EXPECT_TRUE(export_with(folder() / "gone.json"));
    EXPECT_TRUE(log.has("CVX-3031"));
}

TEST(AccFile, ReadsBackAsItWasWritten) {
    AccSetup setup = acc_setup_from_json(own_file).value();
    // Quote, backslash, tab and 0x01 must be escaped. 0x7F and the two bytes of the umlaut go
    // through as they are.
    setup.car_name = "a\"\\\t\x01\x7Fü";
    const std::string text = acc_setup_to_json(setup);
    EXPECT_THAT(text, HasSubstr("\"a\\\"\\\\\\t\\u0001\x7Fü\""));
    const AccSetup again = acc_setup_from_json(text).value();
    EXPECT_EQ(again.basic_setup.alignment.toe_out_linear, setup.basic_setup.alignment.toe_out_linear);
    // Comparing the text also catches a lost minus sign on zero, since -0.0 and 0.0 compare equal
    // as numbers.
    EXPECT_EQ(acc_setup_to_json(again), text);
}

TEST(AccFile, ThePadsFitClassWeatherAndRaceLength) {
    struct Case {
        const char* car;
        VariantKey variant;
        float length_s;
        std::int32_t pads;
    };
    // Two hours is the limit for the GT3 car in a dry race: 7200 s gives pad 1 and 7199 s gives
    // pad 0, while practice stays at 0 whatever its length.
    for (const Case& c :
         {Case{"bmw_m4_gt3", race_dry, 7200, 1}, Case{"bmw_m4_gt3", race_dry, 7199, 0},
          Case{"bmw_m4_gt3", practice_dry, 7200, 0}, Case{"bmw_m4_gt3", qualifying_wet, 600, 1},
          Case{"bmw_m4_gt4", race_dry, 600, 1}, Case{"porsche_935", race_wet, 7200, 2}}) {
        ManagedSetup setup = filled_setup(c.car);
        // The first five cases expect something other than this 2, so they show that the setup's
        // own pad number is not simply copied.
        setup.values.rear_brake_pads = 2;
        setup.variant(c.variant).race_length_s = c.length_s;
        EXPECT_EQ(compose_acc_setup(setup, c.variant, {}, {}).basic_setup.strategy.rear_brake_pad_compound,
                  c.pads)
            << c.car;
    }
}

TEST_F(AccExport, EachStintGetsItsOwnTyres) {
    setup.tyre_set = 4;
    stints = {.stints = 3, .start_fuel_l = 90, .fuel_to_add_l = 85};
    const StrategySetup strategy = exported(race_wet).basic_setup.strategy;
    // The fuel field lies two below the litres: 90 becomes 88. Three stints need two stops, yet
    // each stint has its own entry. The last one gets tyre set 4 + 2 + 1 = 7.
    EXPECT_EQ(strategy.fuel, 88);
    EXPECT_EQ(strategy.pit_stops, 2);
    ASSERT_EQ(strategy.pit_strategy.size(), 3U);
    EXPECT_EQ(strategy.pit_strategy[2].tyre_set, 7);
    EXPECT_EQ(strategy.pit_strategy[2].fuel_to_add, 85);
    EXPECT_EQ(strategy.pit_strategy[2].tyres.tyre_compound, 1);

    // Taking one from the smallest integer would overflow, so the values have to be limited before
    // any arithmetic. Fuel ends at 1, stops and brake torque at 0.
    stints = {.stints = INT32_MIN, .start_fuel_l = INT32_MIN};
    setup.values.brake_pressure = INT32_MIN;
    const AccSetup absurd = exported();
    EXPECT_EQ(absurd.basic_setup.strategy.fuel, 1);
    EXPECT_EQ(absurd.basic_setup.strategy.pit_stops, 0);
    EXPECT_EQ(absurd.advanced_setup.mechanical_balance.brake_torque, 0);
}

TEST(AccFile, AnUnknownCarKeepsItsOwnHeightsAndGetsAGuessedBias) {
    // The log must be captured before composing, because the warning about the guessed bias is
    // written there.
    const LogCapture log;
    const AccSetup file =
        compose_acc_setup(filled_setup("new_gt3"), race_dry, *acc_setup_from_json(own_file), {});
    EXPECT_EQ(file.car_name, "new_gt3");
    // The second and fourth heights, 9 and 17, are the template's; the first and third come from
    // the setup.
    EXPECT_THAT(file.advanced_setup.aero_balance.ride_height, ElementsAre(56, 9, 64, 17));
    EXPECT_EQ(file.advanced_setup.mechanical_balance.brake_bias, 35);
    EXPECT_TRUE(log.has("CVX-3792"));
    // A bias far beyond the car's range ends at click 65 and is no error.
    EXPECT_EQ(acc_bias_click("bmw_m4_gt3", 99), 65);
    EXPECT_FLOAT_EQ(*brake_bias_in_file(names::GameKind::ACC, filled_setup("bmw_m4_gt3"), race_dry, {}),
                    62.5F);
}

TEST_F(AccExport, NothingIsWrittenWithoutABaselineOrForAnotherGame) {
    setup.values.filled = false;
    EXPECT_EQ(export_setup().error(), (Error{"ACC auto-export failed: NO_BASELINE: no baseline setup for "
                                             "porsche_992_gt3_r. Skipping .json export",
                                             no_baseline}));
    EXPECT_EQ(build_setup_file(files, folder() / "x", {names::GameKind::Forza, setup, race_dry}).error().text,
              "Unsupported game type: 8");
    // Both refusals come before anything is written, so not even a partial file is left behind.
    EXPECT_TRUE(names_in(folder()).empty());
}

}
}
