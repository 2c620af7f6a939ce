/*
 * Checks two text exports, one of INI files with a VALUE in each section and one of .svm files
 * with key=value lines, and the pressure limits around them. The fixtures start with a filled
 * setup in a made-up home folder. A test may save a driver's file there as the template, change
 * the setup, export, and compare the text or its parsed sections. Values the setup manages replace
 * those of the template and the others are carried over, except where the car's own ranges rule a
 * section out.
 */
#include "setups/formats/ac_file.h"

#include "has_pattern.h"
#include "setups/cars/brake_bias.h"
#include "setups/cars/pressure_limits.h"
#include "setups/drivers_folders.h"

namespace setups {
namespace {

using enum names::GameKind;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

std::string ini(std::initializer_list<std::pair<const char*, const char*>> values) {
    std::string text;
    for (const auto& [section, value] : values)
        text += fmt::format("[{}]\r\nVALUE={}\r\n\r\n", section, value);
    return text;
}

// The bar sections differ in kind on purpose: 328000 is a stiffness, 3 is a click. The last
// section holds a line with an empty key, which must survive reading and writing too.
const std::string own_file =
    ini({{"ABS", "5"},          {"TRACTION_CONTROL", "2"},  {"ARB_FRONT", "328000"}, {"ARB_REAR", "3"},
         {"FUEL", "42"},        {"CAMBER_LF", "-32"},       {"CAMBER_RF", "-31"},    {"CAMBER_LR", "-25"},
         {"CAMBER_RR", "-24"},  {"PRESSURE_LF", "17"},      {"PRESSURE_RF", "18"},   {"PRESSURE_LR", "19"},
         {"PRESSURE_RR", "20"}, {"FRONT_BIAS", "68"},       {"DIFF_POWER", "35"},    {"WING_1", "1"},
         {"WING_2", "9"},       {"BRAKE_POWER_MULT", "95"}, {"TYRES", "2"},          {"TOE_OUT_LF", "7"}})
    + "[CAR]\r\nMODEL=open_gt3\r\n\r\n[__EXT_PATCH]\r\n=6\r\n";

struct AcExport : DriversFolders {
    AcExport() : DriversFolders(AC, filled_setup("open_gt3"), "ks_silverstone") {}

    // Lays out one car with readable data and one with only a packed archive. The ranges mix
    // lower-case section names, comments after values, a byte that is not UTF-8, a missing MAX and
    // a STEP of 0, so the reader has to cope with each of them. The folder is spelled Open_GT3
    // while the setup says open_gt3, so the lookup must ignore case.
    void install_car() {
        std::string ranges =
            "; caf\xE9\n[wing_2] ; rear\nMIN=0\nMAX=12\nSTEP=3 ; degrees\nDEFAULT=6\n"
            "[WING_1]\nMIN=0\nMAX=4\n[ARB_FRONT]\nMIN=1\nMAX=9\nDEFAULT=2\nSHOW_CLICKS=1\n"
            "[ARB_REAR]\nMIN=1\nDEFAULT=2\n[DIFF_POWER]\nMIN=0\nMAX=90\nSTEP=0\nDEFAULT=20\n"
            "[CAMBER_LF]\nMIN=-4\nMAX=-1\nSTEP=0.2\nDEFAULT=-3.2\n[FUEL]\nMIN=0\nMAX=60\n";
        for (std::size_t wheel = 0; wheel < 4; ++wheel)
            ranges += fmt::format("[{}]\nMIN=15\nMAX=25\n", ac_wheel_section("PRESSURE", wheel));
        write(cars / "Open_GT3/data/setup.ini", ranges);
        write(cars / "Open_GT3/data/tyres.ini",
              "[FRONT]\r\nPRESSURE_IDEAL=26.5\t\t; psi\r\n[REAR]\nPRESSURE_IDEAL=24\n");
        write(cars / "packed/data.acd", "closed");
    }
    const Path cars = ".steam/steam/steamapps/common/assettocorsa/content/cars";
};

TEST_F(AcExport, AFileThatWasReadIsWrittenWithTheSameValues) {
    save("mine.ini", own_file);
    const SectionedSetup own = parse_setup_sections(own_file).value();
    // Without this the managed values would come from the filled setup and not from the driver's
    // file, and the comparison below would fail.
    apply_ac_setup_ini(setup, own);
    const std::string text = exported_text(practice_dry);
    EXPECT_THAT(text, StartsWith("[CAR]\nMODEL=open_gt3\n\n[ABS]\nVALUE=5\n\n"));
    EXPECT_EQ(parse_setup_sections(text), own);
    // Writing the parsed text again must give the same bytes, so a file can serve as its own
    // template without drifting.
    EXPECT_EQ(ac_setup_text(setup.car, *parse_setup_sections(text)), text);
    EXPECT_THAT(exported_text(race_dry), HasSubstr("[FRONT_BIAS]\nVALUE=68\n")) << "not the placeholder";
}

TEST_F(AcExport, TheDriversAidsAndBrakePressureStay) {
    save("mine.ini", own_file);
    // The file was saved but not applied to the setup, so these three values can come only from
    // the template.
    const SectionedSetup file = parse_setup_sections(exported_text()).value();
    for (const auto& [section, his] :
         {std::pair{"ABS", 5}, {"TRACTION_CONTROL", 2}, {"BRAKE_POWER_MULT", 95}})
        EXPECT_EQ(file.whole(section, "VALUE"), his) << section;
}

TEST_F(AcExport, ABarInNewtonsPerMetreIsNotGivenAClick) {
    save("mine.ini", own_file);
    // The front bar keeps the stiffness from the file, since a click number in its place would
    // mean a nearly loose bar. The rear bar is in clicks and takes the setup's 4 over the file's
    // 3.
    EXPECT_THAT(exported_text(), HasSubstr("[ARB_FRONT]\nVALUE=328000\n\n[ARB_REAR]\nVALUE=4\n"));
    // Once the setup itself holds a stiffness, both sides use the same unit and the value is
    // written.
    setup.values.front_arb = 300000;
    EXPECT_THAT(exported_text(), HasSubstr("[ARB_FRONT]\nVALUE=300000\n"));
}

TEST_F(AcExport, ANewFileHasWholeNumbersAndNeitherToeNorTyres) {
    // The line break has to go, or the rest of the name would start a section of its own.
    setup.car = "mod\n[ABS]";
    const std::string text = exported_text();
    EXPECT_THAT(text, StartsWith("[CAR]\nMODEL=mod[ABS]\n\n"));
    EXPECT_THAT(text, HasSubstr("[PRESSURE_LR]\nVALUE=26\n"));
    EXPECT_THAT(text, HasSubstr("[TRACTION_CONTROL]\nVALUE=4\n"));
    // The bare dot in the pattern matters: no decimal point may appear anywhere in the file.
    EXPECT_THAT(text, Not(HasPattern("TOE|TYRES|BIAS|\\.")));
    setup.values.filled = false;
    EXPECT_THAT(exported_text(), StartsWith("AC auto-export failed: NO_BASELINE:"));
}

TEST(AcFile, WhatIsMissingOrNoNumberStaysAsItIs) {
    ManagedSetup setup = build_setup_variant_set("car", "spa");
    // The four pressures are taken together or not at all: one "inf" leaves the left front at 26
    // although its own 17 is a good number. Single values such as the front bar just keep what
    // they had.
    apply_ac_setup_ini(setup, *parse_setup_sections(ini({{"PRESSURE_LF", "17"},
                                                         {"PRESSURE_RF", "17"},
                                                         {"PRESSURE_LR", "17"},
                                                         {"PRESSURE_RR", "inf"},
                                                         {"TC", "7"},
                                                         {"ARB_FRONT", "abc"},
                                                         {"BRAKE_BIAS", "61.5"},
                                                         {"TOE_LF", "0.12"},
                                                         {"TOE_RF", "-0.057"},
                                                         {"TOE_LR", "0"},
                                                         {"TOE_RR", "0"}})));
    EXPECT_EQ(setup.variant(practice_dry).tyre_pressures_psi[0], 26);
    EXPECT_EQ(setup.variant(practice_dry).brake_bias, 61.5F);
    EXPECT_EQ(setup.variant(qualifying_wet).tc, 7);
    EXPECT_EQ(setup.values.front_arb, 5);
    // Toe is held in hundredths and cut towards zero: 0.12 becomes 12, and -0.057 becomes -5, not
    // -6.
    EXPECT_THAT(setup.values.toe, ElementsAre(12, -5, 0, 0));
    EXPECT_TRUE(setup.values.filled);
}

TEST_F(AcExport, ACarWithOpenFilesGetsOnlyWhatItAllows) {
    install_car();
    EXPECT_FALSE(read_ac_car_data(home, "packed"));
    // This path would lead back into the cars folder, but a car name that climbs out of it is
    // turned down.
    EXPECT_FALSE(read_ac_car_data(home, "../cars/open_gt3"));
    setup.ac_car = std::make_shared<AcCarData>(read_ac_car_data(home, "open_gt3").value());
    // With steps of 3 from 0, 8 goes to the nearest one, 9. Camber is in tenths of a degree: -3.3
    // lies halfway between -3.4 and -3.2 and ends up as -32. Fuel and pressures stop at their MAX
    // of 60 and 25.
    setup.values.rear_wing = 8;
    setup.values.camber[0] = -33;
    setup.values.bias_measured = true;
    EXPECT_EQ(*parse_setup_sections(exported_text()), *parse_setup_sections("[CAR]\nMODEL=open_gt3\n"
                                                                            + ini({{"WING_2", "9"},
                                                                                   {"CAMBER_LF", "-32"},
                                                                                   {"FUEL", "60"},
                                                                                   {"PRESSURE_LF", "25"},
                                                                                   {"PRESSURE_RF", "25"},
                                                                                   {"PRESSURE_LR", "25"},
                                                                                   {"PRESSURE_RR", "25"}})));
    // The car has no range for the bias, so none is reported, even though the setup has it marked
    // as measured.
    EXPECT_EQ(brake_bias_in_file(AC, setup, race_dry, {}), std::nullopt);

    const auto window = ac_pressure_window(setup.car, *setup.ac_car);
    EXPECT_EQ(window, (AcPressureWindow{{26.5F, 24}, 15, 25}));
    const PressureTargets targets = pressure_targets_for_car(AC, setup.car, window);
    // Wheel 1 is at the front and wheel 2 at the rear, so each gets the ideal pressure of its
    // axle. The front's 26.5 is a hot target and is not held to the cold maximum of 25.
    EXPECT_THAT((std::array{targets.hot_psi(1), targets.hot_psi(2)}), ElementsAre(26.5F, 24));
}

TEST(PressureLimits, FollowTheGameAndTheCarsFirstClick) {
    EXPECT_FLOAT_EQ(pressure_targets_for_car(ACC, "alpine_a110_gt4", {}).min_cold_psi, 20.2F);
    EXPECT_EQ(pressure_targets_for_car(ACC, "bmw_m4_gt3", {}).min_cold_psi, 23.5F);
    EXPECT_FLOAT_EQ(param_limits_for_kind({}, ACEvo, "any", {}).max_cold_psi, 35);
    EXPECT_EQ(param_limits_for_kind({}, RaceRoom, "any", {}).min_cold_psi, 20);
    // The last flag alone moves the floor from 22 to 20.3 here. In the third call a first pressure
    // of 27 stands, although 22 is lower.
    EXPECT_EQ(single_wheel_pressure_floor(ACC, "bmw_m4_gt3", false, 23.5F, 22, true), 20.3F);
    EXPECT_EQ(single_wheel_pressure_floor(ACC, "bmw_m4_gt3", false, 23.5F, 22, false), 22);
    EXPECT_EQ(single_wheel_pressure_floor(ACC, "bmw_m4_gt3", true, 27, 22, false), 27);
}

struct RaceRoomExport : DriversFolders {
    RaceRoomExport() : DriversFolders(RaceRoom, filled_setup("BMW M4 GT3"), "Monza Circuit") {}
};

TEST_F(RaceRoomExport, ANewFileHoldsAllThatWeManage) {
    const WrittenSetup written = export_setup().value();
    EXPECT_THAT(written.path.string(),
                testing::EndsWith("/Documents/My Games/SimBin/RaceRoom Racing Experience/UserData/CarSetups/"
                                  "Monza Circuit/Grand Prix/BMW M4 GT3_Corvex Race Dry 24C.svm"));
    const std::string text = text_of(written.path);
    // The exact size catches a key that is added, lost or written differently, which the few
    // checks below would miss.
    EXPECT_EQ(text.size(), 931U);
    const SectionedSetup file = parse_setup_sections(text).value();
    EXPECT_EQ(file.sections.begin()->first, "ADVANCED");
    EXPECT_EQ(file.sections.rbegin()->first, "SUSPENSION");
    for (const std::string line :
         {"LFPressureSetting=12", "LRPressureSetting=11", "TCSetting=4", "FuelSetting=70"})
        EXPECT_THAT(text, HasSubstr("\n" + line + "\n"));
    EXPECT_EQ(file.sections_text(), text);
}

TEST_F(RaceRoomExport, TheTemplateIsAFileOfThisCar) {
    // The template has a key before any section, a commented line and a line that is no pair; all
    // three are dropped. Of the two SteerLock lines the last one wins and keeps its trailing note.
    // TCSetting gives way to the setup's 4.
    save("BMW M4 GT3_mine.svm",
         "Early=1\n  [CONTROLS]  \n;Steer=1\nSteerLock = 9 // wide\nSteerLock = 7 // tight\nTCSetting=1\nno "
         "pair\n");
    save("Audi R8_mine.svm", "[CONTROLS]\nSteerLock=3\n");
    const std::string text = exported_text();
    EXPECT_THAT(
        text,
        HasSubstr(
            "[CONTROLS]\nABSSetting=3\nBrakePressureSetting=100\nSteerLock=7 // tight\nTCSetting=4\n\n"));
    // Our own output, saved under another name of this car, may be picked as the template and must
    // still lead to the same bytes.
    save("BMW M4 GT3_ours, saved by the driver.svm", text);
    EXPECT_FALSE(export_setup()->changed);

    // Slashes and colons become underscores, so the name stays one file inside the folder.
    place.car = "../a:b";
    EXPECT_EQ(export_setup()->path, folder() / ".._a_b_Corvex Race Dry 24C.svm");
}

}
}
