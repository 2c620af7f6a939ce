/*
 * Checks the setup rules that depend on car and game: which levers exist, how far they may move,
 * and how raw numbers become garage clicks and shown values. The ranges come from
 * param_range_for_car, which draws on other knowledge in each game, and lever_is_fixed and the
 * clamps then work on its answer. A range that is absent means something else than a range with a
 * single value, and many tests turn on that difference. Each test builds its own data, so they can
 * run in any order.
 */
#include "setups/cars/limits.h"

#include "base/record/json.h"
#include "names/acc_car_models.h"
#include "setups/cars/ac_evo_limits.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/cars/known_car.h"
#include "setups/garages/garage.h"
#include "setups/managed_setup.h"

#include <gtest/gtest.h>

namespace setups {
namespace {

using enum names::GameKind;
using P = SetupParameter;

TEST(Levers, StoredActionsNameThemByTheirJsonText) {
    EXPECT_EQ(to_json(P::Splitter), R"("splitter")");
    EXPECT_EQ(from_json<P>(R"("toe_r_r")"), P::ToeRR);
    // An object with the name as its key and null as its value is read like the plain string.
    EXPECT_EQ(from_json<P>(R"({"tire_pressure_f_l":null})"), P::TirePressureFL);
    // The match is exact: a longer name or one in capitals gives no lever instead of a near one.
    EXPECT_FALSE(from_json<P>(R"("front_splitter")"));
    EXPECT_FALSE(from_json<P>(R"("TC_LEVEL")"));
}

// garage_of gives null for a game without setup export, so the two lists of games must change
// together.
TEST(Garages, AreThoseOfTheGamesThatGetFiles) {
    for (const names::Game& game : names::games)
        EXPECT_EQ(garage_of(game.kind) != nullptr, names::is_setup_export_game(game.kind)) << game.id;
}

// The counts are a tripwire: a lever added to or dropped from a game's garage must be changed here
// too.
TEST(Levers, AGameCarriesOnlyWhatItsFilesHold) {
    const auto carried = [](names::GameKind game) {
        int count = 0;
        // The index is cast to the enum, so this needs SetupParameter to count up from zero with
        // one value for each entry of levers.
        for (std::size_t i = 0; i < levers.size(); ++i)
            count += garage_or_none(game).files(static_cast<SetupParameter>(i));
        return count;
    };
    EXPECT_EQ(carried(ACC), 38);
    EXPECT_EQ(carried(AC), 20);
    EXPECT_EQ(carried(LMU), 34);
    EXPECT_EQ(carried(ACEvo), 32);
    EXPECT_EQ(carried(RaceRoom), 32);
    EXPECT_EQ(carried(Forza), 0);
}

// The limit works on both signs: 1.2 psi is cut to 0.5 and a toe change of -7 to -6. Fuel passes
// at 30 whole.
TEST(Levers, OneActionMovesALeverOnlySoFar) {
    EXPECT_EQ(max_step_for_parameter(P::TirePressureFL, 1.2F), 0.5F);
    EXPECT_EQ(max_step_for_parameter(P::ToeRL, -7), -6);
    EXPECT_EQ(max_step_for_parameter(P::FuelLoad, 30), 30);
}

TEST(SetupDatabase, KeepsOneSetupForEachPairOfCarAndTrack) {
    SetupDatabase setups;
    // The result is a reference into the database, so the tyre set written here is what the next
    // lookup finds under another spelling of the track.
    setups.ensure_setup_variants("ford_mustang_gt3", "Road America").tyre_set = 3;
    EXPECT_EQ(setups.ensure_setup_variants("ford_mustang_gt3", "road-america").tyre_set, 3U);
    // Car and track stay two separate parts of the key. Joined with an underscore, this pair would
    // read the same as the Mustang at Road America.
    EXPECT_EQ(setups.find("ford_mustang_gt3_road", "america"), nullptr);
    // Lower case must reach beyond ASCII: the capital Ü becomes ü, and the space an underscore.
    EXPECT_EQ(setups.ensure_setup_variants("car", "NÜrburgring GP").track, "nürburgring_gp");

    // Inserting the same pair again replaces the whole setup, which is why the tyre set of 3 is
    // back at 0 below.
    setups.insert(build_setup_variant_set("ford_mustang_gt3", "Road America"));
    const ManagedSetup& fresh = *setups.find("ford_mustang_gt3", "road_america");
    EXPECT_EQ(fresh.tyre_set, 0U);
    EXPECT_EQ(fresh.variant(qualifying_wet).tyre_pressures_psi, by_axle(28.0F, 27.5F));
    EXPECT_EQ(fresh.values_in(qualifying_wet).abs, 6);
    EXPECT_EQ(fresh.values_in(race_dry).abs, 3);
}

TEST(AccCatalogue, KnowsEveryCarOfTheGameByItsExactId) {
    for (const names::AccCarModel& model : names::acc_car_models()) {
        // This has to be an ASSERT, because the next line dereferences the catalogue entry.
        ASSERT_NE(acc_car_catalogue(model.id), nullptr) << model.id;
        for (const auto& range : acc_car_catalogue(model.id)->limits.ranges) EXPECT_TRUE(range) << model.id;
    }
    EXPECT_NE(acc_car_catalogue("porsche_991_gt2_rs_mr"), nullptr);
    EXPECT_EQ(acc_car_catalogue("Porsche_992_gt3_r"), nullptr);
}

// For this Porsche the stored brake bias is 21 above the shown one: 78 is shown as 57, and 57
// leads back to 78. An unknown ACC car gives no value, since its offset can't be told, while LMU
// passes the number through.
TEST(AccCatalogue, TurnsTheGamesNumbersIntoWhatTheGarageShows) {
    EXPECT_EQ(catalogue_value_delta(ACC, "porsche_992_gt3_r", 78), 57);
    EXPECT_EQ(brake_bias_from_shown(ACC, "porsche_992_gt3_r", 57), 78);
    EXPECT_EQ(catalogue_value_delta(ACC, "unknown", 78), std::nullopt);
    EXPECT_EQ(catalogue_value_delta(LMU, "unknown", 56), 56);
    // The same 26 psi is 57 clicks on one car and 90 on another, so clicks must not be carried
    // between cars. An unknown car is converted like the Porsche here.
    EXPECT_EQ(catalogue_clicks_from_pressure("porsche_992_gt3_r", 26), 57);
    EXPECT_EQ(catalogue_clicks_from_pressure("alpine_a110_gt4", 26), 90);
    EXPECT_FLOAT_EQ(catalogue_pressure_from_clicks("unknown", 57), 26);
    EXPECT_EQ(acc_car_catalogue("porsche_992_gt3_r")->display.ride_height_front->at(10), 63);
    EXPECT_FALSE(acc_car_catalogue("porsche_992_gt3_cup")->display.diff_preload);
}

// Lack of knowledge must not lock a lever: the unknown car keeps its splitter free.
TEST(Limits, ALeverIsFixedOnlyWhenItsRangeSaysSo) {
    const auto is_fixed = [](std::string_view car, P parameter) {
        return lever_is_fixed(param_range_for_car(ACC, car), parameter);
    };
    EXPECT_TRUE(is_fixed("bmw_m2_cs_racing", P::BrakeBias));
    EXPECT_TRUE(is_fixed("porsche_992_gt3_r", P::Splitter));
    EXPECT_FALSE(is_fixed("porsche_992_gt3_r", P::BrakeBias));
    EXPECT_FALSE(is_fixed("mercedes_amg_gt3", P::Splitter));
    EXPECT_FALSE(is_fixed("lexus_rc_f_gt3", P::Splitter));
    EXPECT_FALSE(is_fixed("unknown", P::Splitter));
}

TEST(Limits, ACarOfEvoKeepsWhatItsGarageHas) {
    struct Row {
        std::string_view car;
        bool front_arb, rear_wing, rear_ride_height;  // is missing
    };
    // Cars are found by id as well as by display name. An unknown car has nothing fixed, and tyre
    // pressures stay free in every row.
    for (const Row& row :
         {Row{"ks_abarth_695_biposto", true, true, true}, Row{"Porsche 992 GT3 R", true, true, false},
          Row{"Alfa Romeo Giulia GTAm", true, true, true}, Row{"unknown", false, false, false}}) {
        const auto limits = param_range_for_car(ACEvo, row.car);
        EXPECT_EQ(lever_is_fixed(limits, P::FrontArb), row.front_arb) << row.car;
        EXPECT_EQ(lever_is_fixed(limits, P::RearWing), row.rear_wing) << row.car;
        EXPECT_EQ(lever_is_fixed(limits, P::RearRideHeight), row.rear_ride_height) << row.car;
        EXPECT_FALSE(lever_is_fixed(limits, P::TirePressureFL)) << row.car;
    }
}

TEST(Limits, ACarWithOpenFilesHasOnlyWhatTheyName) {
    // Builds a car from the text of its files alone and asks whether the lever counts as fixed. A
    // lever that the files leave out is reported that way.
    const auto is_missing = [](std::string_view setup, P parameter, std::string_view brakes = "") {
        return lever_is_fixed(known_car(AC, "mod", {}, parse_ac_car_data(setup, "", brakes)).limits,
                              parameter);
    };
    constexpr std::string_view street =
        "[FUEL]\nMIN=1\nMAX=45\n[PRESSURE_LF]\nMIN=15\nMAX=40\n[ARB_FRONT]\nMIN=0\nMAX=5\n";
    // Once the setup file names something, whatever it leaves out is missing on the car.
    for (const P parameter :
         {P::RearArb, P::RearWing, P::FrontBumpDamper, P::RearRideHeight, P::CamberFL, P::BrakeBias})
        EXPECT_TRUE(is_missing(street, parameter)) << lever(parameter).name;
    // PRESSURE_LF also vouches for the rear left tyre, so one wheel's section is enough for the
    // others.
    for (const P parameter : {P::FrontArb, P::TirePressureRL})
        EXPECT_FALSE(is_missing(street, parameter)) << lever(parameter).name;
    // The brake bias can be vouched for by either file: a cockpit dial in the brake data or a
    // FRONT_BIAS section in the setup.
    EXPECT_FALSE(is_missing(street, P::BrakeBias, "[DATA]\nCOCKPIT_ADJUSTABLE=1 ; a dial\n"));
    EXPECT_FALSE(is_missing("[FRONT_BIAS]\nMIN=50\nMAX=70\n", P::BrakeBias));
    EXPECT_FALSE(is_missing("", P::RearArb)) << "a packed car tells nothing";
    // A damper section for a rear wheel is enough to keep the front damper too.
    EXPECT_FALSE(is_missing("[DAMP_BUMP_LR]\nMIN=1\nMAX=9\n", P::FrontBumpDamper));
    // A lone wing named as the rear one leaves no splitter. With two unnamed wings the splitter is
    // taken to exist.
    EXPECT_TRUE(is_missing("[WING_1]\nMIN=0\nMAX=12\nNAME=Rear Wing\n", P::Splitter));
    EXPECT_FALSE(is_missing("[WING_1]\nMIN=0\nMAX=4\n[WING_2]\nMIN=0\nMAX=12\n", P::Splitter));
}

TEST(Limits, EachGameAnswersInItsOwnWay) {
    EXPECT_EQ(param_range_for_car(IRacing, "any").error(), (Error{"No setup-limits table for IRacing", 1}));
    // Without garage values an unknown LMU car is an error. The next test passes a garage for the
    // same car and gets limits.
    EXPECT_EQ(param_range_for_car(LMU, "kart").error().code, car_unknown);
    EXPECT_EQ((*param_range_for_car(ACC, "porsche_992_gt3_r"))[P::RearRideHeight]->max, 35);
    EXPECT_EQ((*param_range_for_car(RaceRoom, "any"))[P::CamberRR]->min, -60);
    EXPECT_EQ((*param_range_for_car(ACEvo, "any"))[P::DiffPreload]->max, 250);
    EXPECT_FLOAT_EQ(*(*param_range_for_car(AC, "any"))[P::BrakeBias]->highest(), 70);
    EXPECT_FALSE((*param_range_for_car(LMU, "Team WRT 2025 #46:LMGT3"))[P::BrakeDuctFront]);
}

TEST(Limits, LmusGarageReplacesTheRangesThatItNames) {
    // One wheel's camber changes that wheel alone: rear left goes to 40 and rear right stays at
    // 20. The rear toe entry reaches the rear right wheel, while the front keeps 15.
    const GarageValues garage{{"WM_CAMBER-W_RL", {.min = 2, .max = 40}}, {"VM_REAR_TOEIN", {.max = 31}}};
    const CarSetupLimits limits = *param_range_for_car(LMU, "kart", &garage);
    EXPECT_EQ(limits[P::CamberRL]->max, 40);
    EXPECT_EQ(limits[P::CamberRR]->max, 20);
    EXPECT_EQ(limits[P::ToeRR]->max, 31);
    EXPECT_EQ(limits[P::ToeFR]->max, 15);
}

TEST(Limits, LmusGarageShowsWhatIsFixed) {
    // The text "Fixed" decides, even though a maximum of 9 would suggest room to move. A small
    // maximum such as 1 doesn't make a lever fixed.
    GarageValues garage{{"VM_FRONT_ANTISWAY", {.text = "Fixed", .max = 9, .current = 4}},
                        {"VM_REAR_ANTISWAY", {.max = 1}},
                        {"VM_REAR_WING", {.max = 9, .is_fixed = false}}};
    const auto is_fixed = [&](P parameter) {
        return lever_is_fixed(param_range_for_car(LMU, "kart", &garage), parameter);
    };
    EXPECT_TRUE(is_fixed(P::FrontArb));
    EXPECT_FALSE(is_fixed(P::RearArb) || is_fixed(P::RearWing));
    // One entry with the flag set is enough to release the front bar as well, because in such a
    // session "Fixed" says nothing about the car. The lambda holds the garage by reference and so
    // sees the change.
    garage["VM_REAR_WING"].is_fixed = true;
    EXPECT_FALSE(is_fixed(P::FrontArb)) << "a session with a fixed setup";
}

TEST(Limits, Clamps) {
    // From 640 to 850 in steps of 2 there are 105 clicks, so 200 clicks become 105. As a lever,
    // 200 stays, since it is not lifted to 640 when counting clicks.
    const ParamRange bias{.min = 640, .max = 850, .click = 2};
    struct Case {
        std::int32_t value;
        std::optional<ParamRange> range;
        Counting counting;
        std::int32_t as_clicks, as_lever;
    };
    for (const Case& c : {Case{200, bias, Counting::clicks, 105, 200}, Case{-3, bias, Counting::clicks, 0, 0},
                          Case{900, bias, Counting::bounds, 850, 850}, Case{-3, {}, Counting::bounds, 0, 0},
                          Case{14, ParamRange{.max = 12}, Counting::clicks, 12, 12},
                          Case{14, ParamRange{.max = 12, .click = 2}, Counting::clicks, 14, 12},
                          Case{14, ParamRange{.min = 5, .max = 5}, Counting::clicks, 14, 5},
                          Case{14, ParamRange{.max = -1}, Counting::clicks, 0, 0}}) {
        EXPECT_EQ(clamp_clicks_to_range(c.value, c.range, c.counting), c.as_clicks);
        EXPECT_EQ(clamp_lever_to_range(c.value, c.range, c.counting), c.as_lever);
    }
    // A current value beyond the range widens it: with a maximum of 20 and a current 30, 25 is
    // kept and 35 stops at 30.
    EXPECT_EQ(clamp_keeping_current(25, 30, {{0, 20}}), 25);
    EXPECT_EQ(clamp_keeping_current(35, 30, {{0, 20}}), 30);
}

TEST(EvoLimits, TurnValuesIntoClicksAndBack) {
    const EvoLimitsTable table{*from_json<decltype(EvoLimitsTable::cars)>(R"({"ks_made_up_gt": {
        "arbs": [{"min": 1, "max": 3, "step": 1, "lut": [[1, 16000], [2, 28000], [3, 40000]], "hide_value": true},
                 {"min": 6000, "max": 6000, "step": 1, "is_modifiable": false}],
        "wheel_rate": [{"min": 160000, "max": 240000, "step": 20000}, {"min": 1, "max": 2, "step": 0}]}})")};
    const RawCarLimits& car = table.of("Made-Up GT");
    // With a table the nearest entry wins: 30000 is 2000 away from 28000 and 10000 away from
    // 40000, so it is click 2.
    EXPECT_EQ(ac_value_to_click(car.arbs, 0, 30000), 2);
    EXPECT_EQ(ac_click_to_value(car.arbs, 0, 3, 28000), 40000);
    EXPECT_EQ(ac_click_to_value(car.arbs, 1, 3, 6100), 6100) << "fixed";
    // Clicks count from 1: 160000 is click 1, so 200000 is click 3. The last is click 5 at 240000,
    // where a request for click 9 ends.
    EXPECT_EQ(ac_value_to_click(car.wheel_rate, 0, 200000), 3);
    EXPECT_EQ(ac_click_to_value(car.wheel_rate, 0, 9, 200000), 240000);
    EXPECT_EQ(ac_click_to_value(car.wheel_rate, 0, 2, 300000), 300000) << "beyond the table";
    // A step of zero can't be divided by, so the value itself is rounded and used as the click.
    EXPECT_EQ(ac_value_to_click(car.wheel_rate, 1, 7.6F), 8) << "no step";
    EXPECT_EQ(ac_click_to_value(car.slow_bump, 0, 7, 6), 7) << "no limits";

    const CarSetupLimits limits = with_evo_limits({}, car);
    EXPECT_EQ(limits[P::WheelRateFront], (ParamRange{.min = 1, .max = 5}));
    EXPECT_TRUE(lever_is_fixed(limits, P::RearArb));
}

}
}
