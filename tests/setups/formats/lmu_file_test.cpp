/*
 * Exercises the export of .svm files for LMU, where a setting is stored as a click with an
 * optional label, as in "14//56.0:44.0". An export starts from one of the driver's own files as a
 * template and replaces the clicks that the setup and the known garage values allow it to compute;
 * what it cannot compute stays as the template has it. LmuExport holds the garage and `lmu`, a
 * view of the car that is taken from it and must be taken again after the garage changes. Other
 * tests cover which template is chosen and how the text is parsed.
 */
#include "setups/formats/lmu_file.h"

#include "base/text.h"
#include "has_pattern.h"
#include "setups/cars/brake_bias.h"
#include "setups/cars/brake_ducts.h"
#include "setups/cars/pressure_limits.h"
#include "setups/drivers_folders.h"

namespace setups {
namespace {

using enum names::GameKind;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

const std::string header =
    "VehicleClassSetting=\"Hypercar Ferrari_499P WEC2024\"\nUpgradeSetting=(1,0,0,0)\n//Note: a comment";
// Besides ordinary settings it holds what must not reach an export: a setting that is commented
// out, a section with an invalid name and the driver's notes. The labels after "//" show later
// whether a click was kept or replaced.
const std::string own_file = header + R"(

[GENERAL]
Notes="my best"
FuelSetting=2//0.75
[FRONTWING]
FWSetting=0//Fixed
[SUSPENSION]
FrontAntiSwaySetting=5//P6
RearAntiSwaySetting=1//P2
[CONTROLS]
//SteerLockSetting=6//524deg
RearBrakeSetting=14//56.0:44.0
[BODYAERO]
BrakeDuctRearSetting=3//50%
[../x]
Lost=1
[ENGINE]
EngineMixtureSetting=2//Race
[FRONTLEFT]
CamberSetting=1//8.0 °
)";

struct LmuExport : DriversFolders {
    // The track's folder is created under the game's short name, "Spa". `lmu` is set in the body
    // because the base class is built before `garage` exists.
    LmuExport() : DriversFolders(LMU, filled_setup("ferrari_499p"), "Circuit de Spa-Francorchamps") {
        std::filesystem::create_directories(place.setups_dir / "Spa");
        lmu = lmu_car(garage, setup.car);
    }

    // Stores what the game would report in the garage, with the brake balance and the fuel level
    // passed on separately, and then takes `lmu` anew. Without that last step an export would
    // still see the car as it was before the visit.
    void visit_garage(const GarageValues& values, std::optional<GarageValue> balance = {}) {
        garage.store_values(setup.car, values);
        garage.store_setup_pair(garage.note_vehicle_in(setup.car), std::move(balance),
                                value_of(values, "VM_FUEL_LEVEL"));
        lmu = lmu_car(garage, setup.car);
    }
    // Only for exports that succeed: on failure exported_text() returns the message of the error,
    // as NoBaselineNoFile shows.
    SectionedSetup exported() { return parse_lmu_setup_sections(exported_text()).value(); }

    telemetry::lmu::Garage garage;
};

TEST_F(LmuExport, EveryClickIsOneThatTheGarageHas) {
    visit_garage(garage_of_the_499p());
    // Windows line ends must be understood in the template, yet the expected text below has plain
    // ones.
    save("mine.svm", replace_all(own_file, "\n", "\r\n"));
    // Lies beyond the last click, 9, so that the export has to fall back on the garage's own
    // value, 4.
    setup.values.rear_wing = 12;
    setup.values.front_duct_seeded = true;
    const std::string text = exported_text();
    EXPECT_THAT(text, StartsWith(header + "\n\n[BODYAERO]\n"));
    // Whole lines are compared, so a label left behind would show: RearAntiSwaySetting goes from
    // "1//P2" to a bare 4, because P2 described click 1. The front one stays at 5 and keeps its
    // P6.
    for (const std::string line :
         {"FuelSetting=2//0.75", "FWSetting=0//Fixed", "FrontAntiSwaySetting=5//P6",
          "RearBrakeSetting=14//56.0:44.0", "BrakeDuctRearSetting=3//50%", "EngineMixtureSetting=2//Race",
          "RWSetting=4", "DiffPreloadSetting=20", "BrakeDuctSetting=3", "VirtualEnergySetting=93",
          "RearAntiSwaySetting=4", "Notes=\"\""})
        EXPECT_THAT(text, HasSubstr("\n" + line + "\n"));
    EXPECT_THAT(text, Not(HasPattern("SteerLockSetting|Lost|Gear1Setting")));
    const SectionedSetup file = parse_lmu_setup_sections(text).value();
    for (const auto& [wheel, click] :
         {std::pair{"FRONTLEFT", 47}, {"FRONTRIGHT", 47}, {"REARLEFT", 44}, {"REARRIGHT", 44}})
        EXPECT_EQ(file.click(wheel, "PressureSetting"), click);
    EXPECT_TRUE(log.has(
        "CVX-5821: LMU export VM_REAR_WING 12 is outside 0..9 for ferrari_499p, using the garage value 4"));
    EXPECT_TRUE(log.has("CVX-5610: LMU export VM_DIFF_PRELOAD 40 clamped to 20 (0..20 for ferrari_499p)"));
    EXPECT_TRUE(log.has("Rejected invalid section name: \"../x\""));

    // Parsing and writing give back the same text. The export then becomes the newest template
    // itself, and a second export from it must find nothing to change.
    EXPECT_EQ(lmu_setup_text(file), text);
    save("ours, saved by the driver.svm", text);
    EXPECT_FALSE(export_setup()->changed);
}

TEST_F(LmuExport, NoBaselineNoFile) {
    setup = build_setup_variant_set("oreca_07_lmp2", "spa");
    EXPECT_EQ(
        exported_text(),
        "LMU auto-export failed: NO_BASELINE: no baseline setup for oreca_07_lmp2. Skipping .svm export");
    EXPECT_TRUE(names_in(folder()).empty());
}

TEST_F(LmuExport, WithoutATemplateNothingIsWrittenThatNobodyHasSet) {
    // Quotes and line breaks are dropped from the name. Kept, they would end the header's value
    // early and open a section of their own.
    lmu.name = "A \"car\"\n[GENERAL]";
    const std::string text = exported_text();
    EXPECT_THAT(text,
                StartsWith("VehicleClassSetting=\"A car[GENERAL]\"\nUpgradeSetting=(0,0,0,0)\n\n[BASIC]\n"));
    for (const char* line :
         {"\nFuelSetting=70\n", "PressureSetting=35", "RWSetting=", "FrontAntiSwaySetting="})
        EXPECT_THAT(text, HasSubstr(line));
    // These settings are left out, not written as 0, for there is neither a template nor a garage
    // to tell their click.
    EXPECT_THAT(text, Not(HasPattern("SteerLock|RearBrakeSetting|BrakeMigration|Gear[0-9]|Front3rd|CONTROLS|"
                                     "(Regeneration|ElectricMotor|EngineBraking)Map|BrakeDuct")))
        << "click 0 is the end of a setting, not its default";

    // Once the garage has told the balance, the setting is written after all, with the game's own
    // label behind the click.
    visit_garage({}, adjustable(80, 36, "48.0:52.0"));
    lmu.loaded->garage_classes = "Hypercar Ferrari_499P";
    EXPECT_EQ(exported().vehicle, "Hypercar Ferrari_499P");
    EXPECT_EQ(exported().text("CONTROLS", "RearBrakeSetting"), "36//48.0:52.0");
}

TEST_F(LmuExport, TheTemplateIsTheNewestOfThisCarThatReads) {
    // The path is normalised because save() was given one with "..", while the search returns it
    // without.
    const Path elsewhere = save("../Monza/mine.svm", own_file).lexically_normal();
    save("lexus.svm", "VehicleClassSetting=\"GT3 Lexus_RCF_GT3 WEC2025\"\nUpgradeSetting=(0)\n[GENERAL]\n");
    // A lone byte B0 is not valid UTF-8, so this file cannot be read as text; the other one lacks
    // the header. Both are newer and in the right folder, yet the search passes over them for the
    // file in Monza.
    const Path latin = save("latin.svm", own_file + "\xB0"),
               bare = save("bare.svm", "[GENERAL]\nFuelSetting=1\n");
    EXPECT_EQ(find_export_template(place, lmu), elsewhere);
    // A template that is named outright is not passed over in silence: the export fails and says
    // why.
    EXPECT_THAT(export_with(latin).error().text, HasSubstr("could not be loaded: IO error for"));
    EXPECT_THAT(export_with(bare).error().text,
                HasSubstr("is missing an RF2-compatible header (VehicleClassSetting)"));

    // A file for this track wins over a newer one from another track.
    const Path here = save("here.svm", own_file);
    save("../Monza/newer.svm", own_file);
    EXPECT_EQ(find_export_template(place, lmu), here);
    // The same folder gives another car another template, since the class in the header must fit.
    EXPECT_EQ(find_export_template(place, lmu_car(garage, "Akkodis ASP Team 2025 #87:LMGT3")),
              folder() / "lexus.svm");
}

TEST_F(LmuExport, ATemplateForTheOtherWeatherComesLast) {
    // "Bahrain" contains "rain" but is no word for it, while "RAIN" in the second name counts
    // despite its case and the digit after it. The rain file is the newer one and still loses for
    // a dry race.
    const Path dry = save("Bahrain.svm", own_file), rain = save("my_RAIN2.svm", own_file);
    EXPECT_EQ(find_export_template(place, lmu), dry);
    save("newer.svm", own_file);
    EXPECT_EQ(find_export_template(place, lmu, race_wet), rain);
    for (const char* name :
         {"Regensetup.svm", "Starkregen.svm", "NÄSSE.svm", "Spa mouillé.svm", "SpaWet.svm"}) {
        const Path newest = save(name, own_file);
        EXPECT_EQ(find_export_template(place, lmu, race_wet), newest) << name;
        // Removed again, so that the next name has to be recognised by itself.
        std::filesystem::remove(newest);
    }
    // These contain "Wet" or "rain" only as part of a longer word, so each counts as an ordinary
    // file and wins by being the newest.
    for (const char* name : {"Wetter.svm", "Rainer.svm", "Training.svm"}) {
        const Path newest = save(name, own_file);
        EXPECT_EQ(find_export_template(place, lmu), newest) << name;
    }
}

TEST_F(LmuExport, ATemplateForQualifyingIsNoneForARace) {
    for (const char* name : {"my quali.svm", "SpaQualy2.svm", "Q2.svm", "clasificación.svm"}) {
        // Saved in this order, the race file is the newer one, so the qualifying file can only win
        // by its name. Below it is saved again to make it the newest, and must still lose for a
        // race and for practice.
        const Path qualifying = save(name, own_file), race = save("my race.svm", own_file);
        EXPECT_EQ(find_export_template(place, lmu, qualifying_dry), qualifying) << name;
        save(name, own_file);
        EXPECT_EQ(find_export_template(place, lmu, race_dry), race) << name;
        EXPECT_EQ(find_export_template(place, lmu, practice_dry), race) << name;
        std::filesystem::remove(qualifying);
    }
}

TEST_F(LmuExport, AMeasuredBiasIsWrittenOnceTheScaleIsKnown) {
    const auto bias = [&] { return std::string(exported().text("CONTROLS", "RearBrakeSetting").value()); };
    save("../Monza/other.svm", replace_all(own_file, "14//56.0:44.0", "46//48.0:52.0"));
    save("mine.svm", own_file);
    setup.values.brake_bias = 52.1F;
    setup.values.bias_measured = true;
    // The template alone gives one pair of click and percentage, which does not tell how much a
    // click is worth.
    EXPECT_EQ(bias(), "14//56.0:44.0") << "one point";

    // Adds the pair from Monza. From click 14 at 56% to click 46 at 48% is a quarter of a percent
    // per click, so 52.1% lies 15.6 clicks above 14, at 29.6. That rounds to 30, which is 52.0%
    // exactly.
    LmuClassSetups().add_bias_points(lmu, place.setups_dir);
    EXPECT_EQ(bias(), "30//52.0:48.0");
    EXPECT_FLOAT_EQ(*brake_bias_in_file(LMU, setup, race_dry, lmu), 52);
    // A bias that was not measured is not written, even with the scale known.
    setup.values.bias_measured = false;
    EXPECT_EQ(bias(), "14//56.0:44.0");
    EXPECT_EQ(brake_bias_in_file(LMU, setup, race_dry, lmu), std::nullopt);

    setup.values.bias_measured = true;
    // The line through these two points would give about 50.5% at click 14, where the template
    // says 56%. The three do not fit one scale, so the map is rejected and the template's click
    // stays.
    garage.bias_points.record("ferrari_499p", {{20, 50}, {46, 48}});
    lmu = lmu_car(garage, setup.car);
    EXPECT_EQ(bias(), "14//56.0:44.0") << "from before an update of the game";
    EXPECT_TRUE(log.has("LMU bias map for ferrari_499p rejected (3 points)"));
    // With the same percentage at both clicks, no click can be worked out from a percentage.
    EXPECT_FALSE(fit_clicks_to_percent(std::vector<BrakeBiasPoint>{{1, 50}, {9, 50}})) << "flat";
}

TEST_F(LmuExport, WhatTheDriverTurnsInTheCarStays) {
    // Three settings in one tuple, so that each step shows what changed and what did not. An
    // absent pressure reads as an empty text.
    const auto pressure_tc_and_abs = [&] {
        const SectionedSetup file = exported();
        return std::tuple(std::string(file.text("CONTROLS", "BrakePressureSetting").value_or("")),
                          file.click("CONTROLS", "TractionControlMapSetting"),
                          file.click("CONTROLS", "AntilockBrakeSystemMapSetting"));
    };
    save("mine.svm", replace_all(own_file, "[CONTROLS]",
                                 "[CONTROLS]\nBrakePressureSetting=60//90%\nTractionControlMapSetting=7\n"
                                 "AntilockBrakeSystemMapSetting=2"));
    EXPECT_EQ(pressure_tc_and_abs(), std::tuple("60//90%", 7, 2)) << "as in his file";
    GarageValues values = garage_of_the_499p();
    values["VM_TRACTIONCONTROLMAP"] = adjustable(10, 5);
    visit_garage(values);
    EXPECT_EQ(pressure_tc_and_abs(), std::tuple("60//90%", 5, 2)) << "as in the garage";
    values["VM_TRACTIONCONTROLMAP"].current = 4;
    // Only the settings of the loaded car change here, while the garage still says 5. The loaded
    // ones come first.
    lmu.loaded->settings = std::make_shared<const GarageValues>(values);
    EXPECT_EQ(pressure_tc_and_abs(), std::tuple("60//90%", 4, 2)) << "as on the road";
}

TEST_F(LmuExport, FuelIsAClick) {
    save("mine.svm", own_file);
    const auto fuel = [&] { return std::string(exported().text("GENERAL", "FuelSetting").value()); };
    // The car is known but its garage values are not, so the litres cannot be turned into a click
    // and the template's stays.
    ASSERT_TRUE(garage.sit_down(setup.car, "Hyper", 1));
    lmu = lmu_car(garage, setup.car);
    EXPECT_EQ(fuel(), "2//0.75");
    EXPECT_TRUE(log.has("CVX-5756"));

    visit_garage({{"VM_VIRTUAL_ENERGY", adjustable(100, 100)}});
    EXPECT_EQ(fuel(), "2//0.75");
    EXPECT_TRUE(log.has("without this session's fuel ratio, 70L not written"));

    // Click 70 is labelled 75.0L, so a click is five less than the litres: 70 L become click 65.
    // Then 90 L would need 85, which is past the last click, and 70 is written.
    visit_garage({{"VM_VIRTUAL_ENERGY", {}}, {"VM_FUEL_LEVEL", adjustable(70, 70, "75.0L")}});
    EXPECT_EQ(fuel(), "65");
    setup.variant(race_dry).fuel_l = 90;
    EXPECT_EQ(fuel(), "70");
}

TEST_F(LmuExport, DuctsAreSeededOnceAndCountedOpen) {
    visit_garage(garage_of_the_499p());
    const SectionedSetup own = parse_lmu_setup_sections(own_file).value();
    seed_lmu_brake_ducts(setup.values, lmu, own);
    EXPECT_EQ(setup.values.brake_duct_front, 5) << "from the garage";
    EXPECT_EQ(setup.values.brake_duct_rear, 3) << "from the file";

    // Both values are already seeded, so the second call must not overwrite them. The rear counts
    // from the open end, 6 minus the value: 4 gives click 2. Even the lowest integer must end at
    // the last click, 6, without overflowing on the way.
    setup.values.brake_duct_front = INT32_MIN;
    ++setup.values.brake_duct_rear;
    seed_lmu_brake_ducts(setup.values, lmu, own);
    EXPECT_EQ(exported().click("BODYAERO", "BrakeDuctSetting"), 6);
    EXPECT_EQ(exported().click("BODYAERO", "BrakeDuctRearSetting"), 2);
}

TEST_F(LmuExport, ThePressureWindowIsThatOfTheClassUntilTheGarageTells) {
    const auto window = [&](std::string_view car) {
        return param_limits_for_kind({}, LMU, car, lmu_car(garage, car));
    };
    // Without garage values the window is that of the class, 136 to 166 kPa expressed in psi. For
    // a car of no known class there is no upper limit at all.
    EXPECT_NEAR(window("oreca_07_lmp2").min_cold_psi, 19.73, 0.01);
    EXPECT_NEAR(window("oreca_07_lmp2").max_cold_psi, 24.08, 0.01);
    EXPECT_EQ(window("kart").max_cold_psi, std::numeric_limits<float>::max());

    GarageValues values = garage_of_the_499p();
    // Changes the text of one rear wheel only, to show that the offset between click and pressure
    // is worked out for each wheel and not taken from the first.
    values["WM_PRESSURE-W_RR"].text = "20.3 PSI";
    visit_garage(values);
    EXPECT_EQ(per_wheel_setup_values(lmu)[0].offset_kpa, 132);
    EXPECT_EQ(per_wheel_setup_values(lmu)[3].offset_kpa, 131);
}

TEST_F(LmuExport, ThePrototypeOfAnUnknownTeamGoesByTheClassThatItIsScoredIn) {
    // The name of the team is in no table, so the class given here is all there is to find the
    // model by.
    ASSERT_TRUE(garage.sit_down("New Team #7:EC", "LMP2", 1));
    EXPECT_EQ(lmu_car(garage, "New Team #7:EC").model, "oreca_07_lmp2");
    ASSERT_TRUE(garage.sit_down("New Team #8:EC", "LMP3", 1));
    EXPECT_EQ(per_wheel_setup_values(lmu_car(garage, "New Team #8:EC"))[0].offset_kpa, 140);
}

TEST(LmuFile, TheHeaderEndsAtTheFirstSection) {
    // Tries the odd cases in one text: a commented key, spaces around names, "=" within a value,
    // an empty key, an unnamed section and a section that is opened twice.
    const SectionedSetup file = parse_lmu_setup_sections(
                                    "\n;Vehicle=no\n CAR = \"one\"\nVehicle=two\n \n[]\nLost=1\n [A] "
                                    "\nk=1\n=x\ne=\n[ A]\n[A]\nk = 2=3 ")
                                    .value();
    // The blank line before the first bracket is cut off, the one at the start is kept.
    EXPECT_EQ(file.raw_header, "\n;Vehicle=no\n CAR = \"one\"\nVehicle=two");
    // The first key that names the car counts, in any case and without its quotes.
    EXPECT_EQ(file.vehicle, "one");
    // The second [A] continues the first, so k=1 is replaced by 2=3. "[ A]" is a section of its
    // own, and sections and keys come out sorted. "Lost" is gone along with its unnamed section.
    EXPECT_EQ(file.sections_text(), "[ A]\n\n[A]\n=x\ne=\nk=2=3\n\n");
    // Only the first name is accepted: 64 characters are allowed, 65 are not, and neither is a
    // control character.
    EXPECT_EQ(
        parse_lmu_setup_sections("[" + std::string(64, 'a') + "]\n[" + std::string(65, 'a') + "]\n[a\x01]")
            ->sections.size(),
        1U);
}

}
}
