/*
 * Checks the baseline tables of the games: that they load, that their setups fit car, track and
 * weather, and how a lookup falls back when the wanted entry is absent. The ACC tests share one
 * loaded table, while those of the parser build small tables out of JSON text. The last test
 * follows a table through BaselineStore, which loads it on a pool and hands it out only
 * afterwards.
 */
#include "setups/baselines/baselines.h"

#include "base/log.h"
#include "base/text.h"
#include "base/threads.h"
#include "names/acc_car_models.h"
#include "names/lmu_cars.h"
#include "names/track_keys.h"
#include "setups/baselines/baseline_store.h"
#include "setups/baselines/fill.h"
#include "setups/cars/acc_catalogue.h"

#include <gmock/gmock.h>

namespace setups {
namespace {

using enum names::GameKind;
using enum BaselinePreset;
using testing::ElementsAre;

// Loaded at the first call and then shared by the tests, which is possible because none of them
// can change it.
const Baselines& acc_baselines() {
    static const Baselines loaded = load_baselines(ACC);
    return loaded;
}

// As the game names them
constexpr std::array acc_tracks{
    "Barcelona",   "brands_hatch",   "cota",         "donington",       "Hungaroring",
    "Imola",       "indianapolis",   "Kyalami",      "Laguna_Seca",     "misano",
    "monza",       "mount_panorama", "nurburgring",  "nurburgring_24h", "oulton_park",
    "Paul_Ricard", "red_bull_ring",  "Silverstone",  "snetterton",      "Spa",
    "Suzuka",      "Valencia",       "watkins_glen", "Zandvoort",       "Zolder"};

// The slots whose click the car does not have
std::vector<int> out_of_range(const AccSetup& setup, const CarSetupLimits& limits) {
    // Collects the slot of each click that does not fit, so an empty result means the whole setup
    // can be set in the car.
    std::vector<int> wrong;
    // The first click belongs to the slot named, the next to the slot after it, and so on. The
    // lists below must follow the order in which Slot declares its values; otherwise a click is
    // held against the range of another lever.
    const auto check = [&](Slot first, std::initializer_list<std::int32_t> clicks) {
        for (Slot slot = first; const std::int32_t click : clicks) {
            // A click is within the range exactly when clamping leaves it as it is.
            if (clamp_clicks_to_range(click, limits[slot], Counting::clicks) != click)
                wrong.push_back(static_cast<int>(slot));
            slot = slot + 1;
        }
    };
    const auto wheels = [&](Slot first, const Clicks& c) { check(first, {c[0], c[1], c[2], c[3]}); };
    // These names are bound by the position of the members and not by what they are called, so the
    // order in the structs matters.
    const auto& [tyres, alignment, aids, strategy] = setup.basic_setup;
    const auto& [balance, dampers, aero, drivetrain] = setup.advanced_setup;
    wheels(Slot::tyre_pressure, tyres.tyre_pressure);
    wheels(Slot::camber, alignment.camber);
    wheels(Slot::toe, alignment.toe);
    wheels(Slot::wheel_rate, balance.wheel_rate);
    wheels(Slot::bump_stop_rate, balance.bump_stop_rate_up);
    wheels(Slot::bump_stop_window, balance.bump_stop_window);
    wheels(Slot::bump_slow, dampers.bump_slow);
    wheels(Slot::bump_fast, dampers.bump_fast);
    wheels(Slot::rebound_slow, dampers.rebound_slow);
    wheels(Slot::rebound_fast, dampers.rebound_fast);
    wheels(Slot::ride_height, aero.ride_height);
    check(Slot::rear_wing, {aero.rear_wing, aero.splitter});
    check(Slot::brake_duct_front, {aero.brake_duct[0], aero.brake_duct[1]});
    check(Slot::caster_left, {alignment.caster_lf, alignment.caster_rf, alignment.steer_ratio,
                              balance.arb_front, balance.arb_rear});
    check(Slot::diff_preload, {drivetrain.preload});
    // Nine slots in a row, beginning at tc. The fuel's slot counts from 2, so a fuel of 55 is
    // checked as click 53.
    check(Slot::tc, {aids.tc1, aids.tc2, aids.abs, aids.ecu_map, balance.brake_torque, balance.brake_bias,
                     strategy.front_brake_pad_compound, strategy.fuel - 2, strategy.tyre_set});
    return wrong;
}

TEST(Baselines, EveryAccCarHasThreeForEveryTrackWithinItsRanges) {
    for (const names::AccCarModel& car : names::acc_car_models())
        for (const char* track : acc_tracks)
            for (const BaselinePreset preset : {safe, aggressive, wet}) {
                // The tables have their own spelling of a track, so the game's name goes through
                // canonical_track_key first.
                const AccSetup* setup =
                    acc_baselines().acc.find(car.id, names::canonical_track_key(track), preset);
                // Has to be an ASSERT, as the next check dereferences the pointer.
                ASSERT_NE(setup, nullptr) << car.id << ' ' << track;
                ASSERT_THAT(out_of_range(*setup, acc_car_catalogue(car.id)->limits), ElementsAre())
                    << car.id << ' ' << track;
            }
}

TEST(Baselines, OfAClassAreForNoCarThatOnlyHasItsName) {
    // The word alone does not settle it. A name with "gt3_r" belongs to the class, whereas
    // "gt3_rs", "gt3_cup" and "gt3_touring" must yield nothing, or those cars would be given the
    // baseline of a race car.
    constexpr std::array<ClassWord, 2> classes{{{"gt3"}, {"gt4"}}};
    for (const char* car : {"ks_porsche_911_gt3_r_2016", "Porsche 911 GT3 R", "Manthey EMA 2025 #92:LMGT3",
                            "ks_mercedes_amg_gt3"})
        EXPECT_EQ(class_of(car, classes), "gt3") << car;
    for (const char* car : {"ks_porsche_911_gt3_rs", "ks_porsche_911_gt3_cup_2017", "Porsche 911 GT3 Cup",
                            "porsche_992_gt3_touring"})
        EXPECT_EQ(class_of(car, classes), std::nullopt) << car;
}

TEST(Baselines, FitTrackAndWeather) {
    const auto of = [](const char* track, BaselinePreset preset) {
        return *acc_baselines().acc.find("porsche_992_gt3_r", track, preset);
    };
    const auto wing = [&](const char* track, BaselinePreset preset) {
        return of(track, preset).advanced_setup.aero_balance.rear_wing;
    };
    // Only the order is checked here, not the clicks: less wing at Monza than at Spa, less there
    // than at the Hungaroring, and at one track less for the aggressive preset and more for the
    // wet one.
    EXPECT_LT(wing("monza", safe), wing("spa", safe));
    EXPECT_LT(wing("spa", safe), wing("hungaroring", safe));
    EXPECT_LT(wing("monza", aggressive), wing("monza", safe));
    EXPECT_LT(wing("monza", safe), wing("monza", wet));

    const AccSetup dry = of("spa", safe), rain = of("spa", wet);
    // Four values stand for front left, front right, rear left and rear right. In the wet the
    // pressures are 18 clicks higher in front (72 against 54) and 23 at the rear (67 against 44).
    EXPECT_THAT(dry.basic_setup.tyres.tyre_pressure, ElementsAre(54, 54, 44, 44));
    EXPECT_THAT(dry.basic_setup.alignment.toe, ElementsAre(27, 27, 52, 52));
    EXPECT_EQ(dry.advanced_setup.mechanical_balance.brake_bias, 30);
    EXPECT_THAT(rain.basic_setup.tyres.tyre_pressure, ElementsAre(72, 72, 67, 67));
    // For rain the car must stand higher and its springs must be softer.
    EXPECT_GT(rain.advanced_setup.aero_balance.ride_height[0],
              dry.advanced_setup.aero_balance.ride_height[0]);
    EXPECT_LT(rain.advanced_setup.mechanical_balance.wheel_rate[0],
              dry.advanced_setup.mechanical_balance.wheel_rate[0]);

    // Here the track may be written as the game does. A track without a baseline gives no fuel
    // figure at all, not a typical one.
    EXPECT_NEAR(*baseline_fuel_per_lap(acc_baselines(), "porsche_991_gt2_rs_mr", "Spa"), 4.3, 0.5);
    EXPECT_EQ(baseline_fuel_per_lap(acc_baselines(), "porsche_992_gt3_r", "Sebring"), std::nullopt);
}

TEST(Baselines, TheOtherTablesLoad) {
    // Has to exist before the tables are loaded. load_baselines() returns a table and no error, so
    // the log is where a failure would show.
    const LogCapture log;
    const Baselines ac = load_baselines(AC), lmu = load_baselines(LMU), raceroom = load_baselines(RaceRoom);
    EXPECT_TRUE(load_baselines(ACEvo).ac_evo.entries.empty());
    EXPECT_TRUE(load_baselines(Forza).acc.entries.empty());
    EXPECT_FALSE(log.has("Failed")) << log.text();

    EXPECT_EQ(ac_baseline_lookup(ac, "ks_porsche_911_gt3_r_2016", "silverstone", safe)->pressure_lf, 18);
    EXPECT_EQ(ac_baseline_lookup(ac, "ks_porsche_911_gt3_r_2016", "drift", safe), nullptr);
    EXPECT_EQ(raceroom.raceroom.all(&BaselineKey::car).size(), 5U);
    EXPECT_NE(raceroom.raceroom.find("bmw_m4_gt3", "lausitzring", wet), nullptr);

    EXPECT_EQ(lmu.lmu.entries.size(), 33U * 14 * 2);
    // The key of a car must be a fixed point of lmu_car_model(). Were it spelt otherwise, the name
    // made from the game's spelling would never meet it.
    for (const std::string& car : lmu.lmu.all(&BaselineKey::car)) EXPECT_EQ(names::lmu_car_model(car), car);
    EXPECT_EQ(lmu.lmu.find("corvette_c8r", "le_mans", safe)->brake_pressure, 40);
    // The class is taken from the end of the car's name, as in ":LMH", or from the third argument.
    // With neither there is nothing to borrow.
    EXPECT_EQ(lmu_class_fallback(lmu, "Toyota Gazoo Racing 2024 #7:LMH")->car, "toyota_gr010_hybrid");
    EXPECT_EQ(lmu_class_fallback(lmu, "New Team", "Hyper")->car, "alpine_a424");
    EXPECT_EQ(lmu_class_fallback(lmu, "New Team", "LMP3")->car, "duqueine_d09");
    EXPECT_EQ(lmu_class_fallback(lmu, "New Team"), nullptr);
}

// One complete ACC setup. The tests below change it by replacing text, so 55 and "Fuel" in its
// quotes must each occur just once.
constexpr std::string_view acc_value = R"({"CarName": "car", "CorvexMeta": {"confidence": "estimated"},
    "BasicSetup": {"Tyres": {"tyreCompound": 0, "tyrePressure": [1, 2, 3, 4]},
        "Alignment": {"Camber": [0, 0, 0, 0], "Toe": [0, 0, 0, 0], "CasterLF": 1, "CasterRF": 2, "SteerRatio": 3},
        "Electronics": {"TC1": 7, "TC2": 1, "ABS": 2, "ECUMap": 0},
        "Strategy": {"Fuel": 55, "pitStrategy": [{"FuelToAdd": 9, "Tyres": [1, [5, 5, 5, 5]]}]}},
    "AdvancedSetup": {"MechanicalBalance": {"ARBFront": 1, "ARBRear": 2, "WheelRate": [0, 0, 0, 0],
            "BumpStopRateUp": [0, 0, 0, 0], "BumpStopRateDn": [0, 0, 0, 0], "BumpStopWindow": [0, 0, 0, 0],
            "BrakeTorque": 20, "BrakeBias": 30},
        "Dampers": {"BumpSlow": [0, 0, 0, 0], "BumpFast": [0, 0, 0, 0], "ReboundSlow": [0, 0, 0, 0], "ReboundFast": [0, 0, 0, 0]},
        "AeroBalance": {"RideHeight": [0, 0, 0, 0], "Splitter": 0, "RearWing": 4, "BrakeDuct": [3, 2]},
        "Drivetrain": {"Preload": 6}}})";

// Writes the car twice, first with an empty list, as a table may hold a repeated car. The parser
// has to accept that and still find the entries of the second list.
std::string acc_table(std::initializer_list<std::string_view> keys) {
    std::string entries;
    for (const std::string_view key : keys)
        entries +=
            fmt::format(R"({}{{"Key": "{}", "Value": {}}})", entries.empty() ? "" : ",", key, acc_value);
    return R"({"car": [], "car": [)" + entries + "]}";
}

TEST(Baselines, APresetThatIsMissingFallsBackButNeverToTheWetOne) {
    const LogCapture log;
    const Baselines table =
        parse_baselines(ACC,
                        acc_table({"spa_aggressive", "spa_safe", "monza_safe", "imola_wet", "safe", "spa"}))
            .value();
    // Six keys give four entries: "safe" names no track and "spa" no preset, and both are passed
    // over without an error.
    EXPECT_EQ(table.acc.entries.size(), 4U);
    // Spa has both dry presets, and the aggressive one is preferred in place of the missing wet
    // one. Monza has only the safe one, recognised by the 9 of its pit stop.
    EXPECT_EQ(baseline_preset_with_fallback(table, "car", "spa", wet),
              table.acc.find("car", "spa", aggressive));
    EXPECT_EQ(baseline_preset_with_fallback(table, "car", "monza", wet)
                  ->basic_setup.strategy.pit_strategy.at(0)
                  .fuel_to_add,
              9);
    // Imola has nothing but a wet setup, which must not stand in for a dry one.
    EXPECT_EQ(baseline_preset_with_fallback(table, "car", "imola", safe), nullptr);
    EXPECT_TRUE(log.has("[BASELINE] Falling back to safe preset for car/monza"));
}

TEST(Baselines, OneWrongValueRefusesTheWholeTable) {
    const auto with = [](std::string_view from, std::string_view to) {
        return parse_baselines(ACC, replace_all(acc_table({"spa_safe"}), from, to)).error().text;
    };
    // Field names are matched with their case, a fraction is not rounded to a whole number, and a
    // field that occurs twice in an entry is refused, although a car that occurs twice is not.
    EXPECT_EQ(with("\"Fuel\"", "\"fuel\""), "Failed to parse embedded ACC setups: missing field `Fuel`");
    EXPECT_THAT(with("55", "55.5"), testing::HasSubstr("floating point"));
    EXPECT_THAT(with("\"Value\"", "\"Key\": \"\", \"Value\""), testing::HasSubstr("duplicate field `Key`"));
}

TEST(BaselineStore, TheLoopHasNoneUntilTheChosenGamesAreLoaded) {
    BaselineStore store;
    BlockingPool pool;
    // Before a game is chosen, loaded() answers with an empty table and does not wait for one.
    EXPECT_TRUE(store.loaded(AC)->ac.entries.empty());
    store.choose(RaceRoom, pool);
    store.choose(AC, pool);
    // choose() leaves the loading to the pool; asked earlier, loaded() might still give the empty
    // table.
    pool.wait_until_idle();
    EXPECT_FALSE(store.loaded(AC)->ac.entries.empty());
    EXPECT_EQ(store.of(AC), store.loaded(AC));

    // of() delivers the table of another game without making it the chosen one: for RaceRoom
    // loaded() stays empty, and the table of AC, chosen last, is kept.
    EXPECT_FALSE(store.of(RaceRoom)->raceroom.entries.empty());
    EXPECT_TRUE(store.loaded(RaceRoom)->raceroom.entries.empty());
    EXPECT_FALSE(store.loaded(AC)->ac.entries.empty());
}

}
}
