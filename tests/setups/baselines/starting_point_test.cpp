/*
 * Follows a setup from the name of a car to its first values. Names of the games are matched to
 * the keys of the tables, a baseline is found or borrowed and made safer, and driven setups, known
 * pressures and live values then correct it. The tests of Driven build a list of driven setups,
 * newest first, and ask which was faster, whether the newest lost time, and what the next setup
 * takes over. Many of them come in pairs of numbers just on either side of a limit.
 */
#include "base/log.h"
#include "setups/baselines/baseline_setup.h"
#include "setups/baselines/baseline_store.h"
#include "setups/baselines/name_match.h"
#include "setups/formats/ac_file.h"
#include "setups/pipeline/apply_action.h"
#include "setups/pipeline/live_values.h"
#include "setups/pipeline/pressures.h"
#include "setups/pipeline/seeding.h"
#include "setups/samples.h"
#include "setups/seat.h"
#include "setups/value_display.h"
#include "telemetry/frame/telemetry_data.h"

#include <gmock/gmock.h>

#include <deque>

// Where a setup starts before any finding: baseline, driven setups, pressures, what the car shows.
namespace setups {
namespace {

using names::GameKind;
using testing::ElementsAre;

// Compares wheel by wheel with a tolerance, since sums of tenths seldom equal the written number
// exactly in a float.
auto are_psi(const PerWheel<float>& psi) { return testing::Pointwise(testing::FloatNear(0.001F), psi); }

TEST(NameMatch, a_games_spelling_becomes_that_of_the_tables) {
    // The keys that RaceRoom's names are matched against. A key must appear as whole words:
    // "Spaland" contains "spa" but finds nothing, while "Spa-Francorchamps" finds it.
    const std::set<std::string> tracks{"brands_hatch_gp", "monza", "mount_panorama", "spa"};
    for (const auto& [key, expected] : std::vector<std::pair<std::string, std::string>>{
             {ac_track_key("ks_silverstone"), "silverstone"},
             {ac_track_key("ks_nordschleife"), "nurburgring_nordschleife"},
             {lmu_track_key("Circuit de la Sarthe"), "le_mans"},
             {lmu_track_key("Circuit of the Americas"), "cota"},
             {lmu_track_key("Autódromo José Carlos Pace"), "interlagos"},
             {lmu_track_key("Autodromo Enzo e Dino Ferrari"), "imola"},
             {lmu_track_key("Sebring International Raceway"), "sebring"},
             {lmu_track_key("Algarve International Circuit"), "portimao"},
             {lmu_track_key("Circuit de la Sarthe Mulsanne"), "le_mans"},
             {raceroom_car_key("Hyundai Elantra TCR 2021"), "hyundai_elantra_n_tcr"},
             {raceroom_track_key("Brands Hatch Grand Prix", tracks).value(), "brands_hatch_gp"},
             {raceroom_track_key("Bathurst Circuit", tracks).value(), "mount_panorama"},
             {raceroom_track_key("Circuit de Spa-Francorchamps", tracks).value(), "spa"},
             {raceroom_track_key("Spaland", tracks).value_or("none"), "none"}})
        EXPECT_EQ(key, expected);

    Baselines evo;
    // The table of ACEvo loads empty, so the one entry is made by hand. The car and the track are
    // then asked for in spellings that differ from it.
    evo.ac_evo.entries[{"ks_porsche_992_gt3_r_rennsport", "laguna_seca", BaselinePreset::safe}];
    EXPECT_TRUE(
        find_ac_evo_baseline(evo, "Porsche 911 GT3 R (992)", "Laguna Seca Raceway", BaselinePreset::safe)
            .found);
    // The closest spelling comes first. After the name as it stands, each form is tried bare and
    // then with "ks_", and the forms without "evo" follow only when those with it are used up.
    EXPECT_THAT(find_ac_evo_baseline(evo, "MX-5 Evo", "", BaselinePreset::safe).tried_cars,
                ElementsAre("mx-5 evo", "mx_5_evo", "ks_mx_5_evo", "mx5_evo", "ks_mx5_evo", "mx_5", "ks_mx_5",
                            "mx5", "ks_mx5"));
}

TEST(NameMatch, the_car_that_shares_most_words_is_borrowed) {
    BaselineTable<int> table;
    for (const char* car : {"Zonda_R", "alfa_romeo", "ks_mercedes_amg_gt3", "ks_mercedes_amg_gt3_evo"})
        table.entries[{car, "", BaselinePreset::safe}];
    const auto best = [&](std::string_view car) {
        return best_name_match(car, table, [](auto&) { return true; })->first.car;
    };
    // Both GT3 entries share the same words with this name; the one without the additional "evo"
    // has to win.
    EXPECT_EQ(best("Mercedes-AMG GT3 2020"), "ks_mercedes_amg_gt3");
    // Nothing is shared here but "ks", which must not count as a word. What is left is the first
    // name of the alphabet regardless of case: by bytes the capital of "Zonda_R" would come before
    // "alfa_romeo".
    EXPECT_EQ(best("ks_lotus"), "alfa_romeo");
}

TEST(BaselineSetup, a_dry_one_is_made_safer_but_for_levers_that_were_measured) {
    Baselines baselines;
    const KnownCar car = known_car(GameKind::ACC, "porsche_992_gt3_r");
    for (const char* track : {"spa", "monza"}) {
        AdvancedSetup& advanced =
            baselines.acc.entries[{car.name, track, BaselinePreset::safe}].advanced_setup;
        // The splitter is set to 99, beyond what the car has, so that the result shows whether it
        // was brought back into the range.
        advanced.aero_balance = {.ride_height = {1, 0, 9, 0}, .splitter = 99, .rear_wing = 5};
        advanced.mechanical_balance.brake_torque = 15;
    }
    // Returns the rear wing and the rear ride height, the two levers that the safety offset moves.
    const auto aero = [&](std::string_view track, bool wet, const std::set<SetupParameter>& moved = {}) {
        const SetupValues values = baseline_setup_for({baselines, car, track, wet}, moved).value().values;
        EXPECT_TRUE(values.brake_pressure == 95 && values.front_wing < 99);
        return std::pair(values.rear_wing, values.ride_height_wheel[2]);
    };
    // The table has wing 5 and rear height 9. A dry start at Spa gets one click more wing and two
    // less height; the wet one stays as it is. At Monza the wing is left alone and only the height
    // changes. Levers named as moved keep the numbers of the table.
    EXPECT_EQ(aero("Spa", false), std::pair(6, 7));
    EXPECT_EQ(aero("Spa", true), std::pair(5, 9));
    EXPECT_EQ(aero("monza", false), std::pair(5, 7));
    EXPECT_EQ(aero("Spa", false, {SetupParameter::RearWing, SetupParameter::RearRideHeight}),
              std::pair(5, 9));

    ManagedSetup setup = porsche_at_spa();
    setup.tyre_set = 3;
    // Only the wet variant counts as calibrated, though both get the same pressures; the
    // difference shows at the end of the test.
    setup.variant(race_wet).pressures_calibrated = true;
    setup.variant(race_wet).tyre_pressures_psi =
        setup.variant(race_dry).tyre_pressures_psi = {21, 22, 23, 24};
    setup.variant(race_dry).brake_bias = 77;
    const ManagedSetup before = setup;
    // Without a baseline for the track the call has to fail before it has touched the setup.
    EXPECT_FALSE(auto_populate_setup(setup, {baselines, car, "zolder"}, {}));
    EXPECT_TRUE(setup == before);
    EXPECT_TRUE(auto_populate_setup(setup, {baselines, car, "spa"}, {}));
    // The values come from the baseline, but the tyre set and the variant's own brake bias are the
    // driver's and survive.
    EXPECT_TRUE(setup.tyre_set == 3 && setup.variant(race_dry).brake_bias == 77
                && setup.values.rear_wing == 6);
    // Calibrated pressures are kept; the others give way to the baseline's 26.
    EXPECT_EQ(setup.variant(race_wet).tyre_pressures_psi[0], 21);
    EXPECT_EQ(setup.variant(race_dry).tyre_pressures_psi[0], 26);
}

TEST(BaselineSetup, ac_falls_back_to_its_class_and_then_to_the_cars_own_files) {
    const Baselines baselines = load_baselines(GameKind::AC);
    const LogCapture log;
    EXPECT_TRUE(baseline_setup_for({baselines, known_car(GameKind::AC, "mercedes_amg_gt3_evo"), "spa"}, {}));
    // A borrowed baseline belongs to another car, so the safety offset is not laid on top of it.
    EXPECT_TRUE(log.has("falling back to ks_mercedes_amg_gt3") && log.has("Skipping safety offset"));
    EXPECT_FALSE(baseline_setup_for({baselines, known_car(GameKind::AC, "bmw_z4_gt3"), "drift"}, {}));
    // No table knows this car and track, just as in the refused case before. Its open files make
    // the difference: the wing starts from the default of 30 that they name. They say nothing of
    // tyres, so the pressures are general ones.
    const KnownCar open = known_car(GameKind::AC, "mod", {}, AcCarData{{{"WING_2", {30, 0, 40}}}});
    const ManagedSetup own = baseline_setup_for({baselines, open, "drift"}, {}).value();
    EXPECT_TRUE(own.ac_car && own.values.rear_wing == 30);
    EXPECT_THAT(own.variant(race_dry).tyre_pressures_psi, are_psi({23.5F, 23.5F, 23, 23}));

    // The tyre file names the pressures for each axle, and they replace the general ones. The text
    // after the semicolon is a comment the parser must leave out.
    const auto data = parse_ac_car_data("[WING_2]\nMIN=0\nMAX=40\n",
                                        "[FRONT]\nPRESSURE_STATIC=28 ; psi\n[REAR]\nPRESSURE_STATIC=18\n");
    const KnownCar street = known_car(GameKind::AC, "mod", {}, data);
    EXPECT_THAT(baseline_setup_for({baselines, street, "drift"}, {})->variant(race_dry).tyre_pressures_psi,
                are_psi({28, 28, 18, 18}));
}

TEST(BaselineSetup, an_ac_car_with_open_files_never_leaves_its_own_ranges) {
    const Baselines baselines = load_baselines(GameKind::AC);
    const auto data = parse_ac_car_data(
        "[ARB_FRONT]\nMIN=60000\nMAX=160000\nSTEP=10000\nDEFAULT=110000\n"
        "[ARB_REAR]\nMIN=20000\nMAX=90000\nSTEP=10000\n"
        "[WING_2]\nMIN=0\nMAX=5\nDEFAULT=3\n[DIFF_POWER]\nMIN=0\nMAX=90\n",
        "");
    // The first borrows the baseline of the second, which has the safer wing.
    for (const auto& [name, wing] : {std::pair("urd_gt3_venom", 3), {"bmw_z4_gt3", 4}}) {
        const KnownCar car = known_car(GameKind::AC, name, {}, data);
        ManagedSetup setup = baseline_setup_for({baselines, car, "spa"}, {}).value();
        // A bar of 4 lies below the file's minimum of 60000 and a wing of 8 above its maximum of
        // 5. Neither may reach the next setup through the driven one.
        DrivenSetup earlier{snapshot_of(setup, race_dry)};  // from when it was given another car's numbers
        earlier.snapshot.arb_front = 4;
        earlier.snapshot.rear_wing = 8;
        build_race_companion(setup, race_dry, {&earlier}, car);
        const auto value = [file = compose_ac_setup(setup, race_dry, {})](const char* section) {
            return file.whole(section, "VALUE");
        };
        // The front bar stands at the file's DEFAULT. The rear one has a range but no default, and
        // then no value is written rather than one in the wrong unit.
        EXPECT_EQ(value("ARB_FRONT"), 110000) << name;
        EXPECT_EQ(value("ARB_REAR"), std::nullopt) << "nobody knows where it stands";
        EXPECT_EQ(value("WING_2"), wing) << name;
        EXPECT_EQ(value("DIFF_POWER"), 20) << name << " names no default, so the baseline's stands in";
    }
}

TEST(BaselineSetup, an_ac_car_with_bars_in_newtons_per_metre_starts_from_the_drivers_and_moves_them) {
    const Baselines baselines = load_baselines(GameKind::AC);
    KnownCar car =
        known_car(GameKind::AC, "urd_gt3_venom", {},
                  parse_ac_car_data("[ARB_FRONT]\nMIN=60000\nMAX=160000\nSTEP=10000\nDEFAULT=110000\n", ""));
    // The driver's own file says 130000 while the car's default is 110000, so the result shows
    // which of the two the setup starts from.
    car.own_file.set("ARB_FRONT", "VALUE", 130'000);
    ManagedSetup setup = baseline_setup_for({baselines, car, "spa"}, {}).value();
    const auto in_file = [&] {
        return compose_ac_setup(setup, race_dry, car.own_file).whole("ARB_FRONT", "VALUE");
    };
    EXPECT_EQ(in_file(), 130'000);
    ASSERT_TRUE(apply_setup_action(setup, race_dry, decrease(SetupParameter::FrontArb), car));
    // One click is the file's STEP: 130000 less 10000.
    EXPECT_EQ(in_file(), 120'000);
}

TEST(BaselineSetup, a_borrowed_one_fits_the_weather) {
    struct Case {
        GameKind game;
        const char *car, *track;
    };
    // In each case something has to be borrowed or matched: a car that is not in the table, a
    // spelling of the game, a track that is unknown, and a team known by its class alone.
    for (const auto& [game, car, track] : {Case{GameKind::AC, "mercedes_amg_gt3_evo", "spa"},
                                           Case{GameKind::RaceRoom, "Porsche 911 GT3 R", "Silverstone"},
                                           Case{GameKind::LMU, "ferrari_499p", "a new track"},
                                           Case{GameKind::LMU, "A New Team #7:LMGT3", "spa"}}) {
        const Baselines baselines = load_baselines(game);
        telemetry::lmu::Garage garage;
        const KnownCar known = known_car(game, car, lmu_car(garage, car));
        const auto tc = [&, track = track](bool wet) {
            return baseline_setup_for({baselines, known, track, wet}, {}).value().values.tc;
        };
        // More traction control in the wet shows that the borrowed setup is one for rain and not
        // the dry one of the same car.
        EXPECT_GT(tc(true), tc(false)) << car << " on " << track;
    }
}

TEST(Baseline, that_a_car_has_none_is_known_before_it_is_driven) {
    struct Case {
        GameKind game;
        std::optional<std::string> car, track;  // as the pages have them
        bool has_none;
    };
    BaselineStore store;
    // With no car chosen yet the answer depends on the game alone: yes for ACEvo, whose table is
    // empty, and no for RaceRoom, which has entries.
    for (const auto& [game, car, track, has_none] :
         {Case{GameKind::ACEvo, {}, {}, true}, Case{GameKind::ACEvo, "ks_bmw_m4_gt3", "spa", true},
          Case{GameKind::RaceRoom, {}, {}, false}, Case{GameKind::RaceRoom, "BMW M4 GT3", "spa", false},
          Case{GameKind::RaceRoom, "Porsche 911 GT3 R", "nurburgring", false},
          Case{GameKind::RaceRoom, "Formula RaceRoom 90 V8", "spa", true},
          // These may start from the driver's own files
          Case{GameKind::AC, "a_new_mod", "spa", false}, Case{GameKind::LMU, "A New Car", "spa", false}})
        EXPECT_EQ(is_without_baseline(store, game, car, track), has_none)
            << names::game(game).id << ": " << car.value_or("any car");
    // A page may know the track by its key or by the game's name, and both must give the same
    // answer.
    for (const char* driven :
         {"Spa-Francorchamps", "Nürburgring", "Nordschleife", "Brands Hatch Grand Prix", "Bathurst Circuit",
          "Hockenheimring", "Silverstone Circuit", "Red Bull Ring Spielberg", "EuroSpeedway Lausitz",
          "Circuit Zandvoort", "Monza Circuit", "Zolder"}) {
        const Seat seat = seat_of(GameKind::RaceRoom, "BMW M4 GT3", driven);
        EXPECT_EQ(is_without_baseline(store, seat.game, seat.car, seat.track_key),
                  is_without_baseline(store, seat.game, seat.car, seat.track))
            << driven;
    }
}

// Builds the list of driven setups that the functions under test read. What differs between two of
// them is mostly the rear wing, so a wing number serves as the name of a setup.
class Driven : public testing::Test {
protected:
    // Each is older than the one before.
    DrivenSetup& add(std::int32_t wing, double median, std::int32_t laps = 10,
                     VariantKey variant = race_dry) {
        DrivenSetup& added = kept.emplace_back(DrivenSetup{snapshot_of(setup, variant)});
        // The first one added is "1". Tests that clear the list between rounds do not clear the
        // storage, so the numbers go on rising there.
        added.snapshot.session_id = std::to_string(kept.size());
        added.snapshot.rear_wing = wing;
        added.snapshot.median_lap_time = median;
        // A spread of 0.4 is the noise unless a test sets another.
        added.snapshot.lap_spread = 0.4;
        added.snapshot.total_laps = laps;
        driven.push_back(&added);
        return added;
    }
    // Each lap is 0.01 slower than the one before, so nine laps from 92 have a median of 92.04. A
    // second call adds further laps to the same setup.
    static void drive(DrivenSetup& on, int laps, double seconds, double fuel) {
        for (int lap = 0; lap < laps; ++lap) on.laps.push_back({lap, seconds + 0.01 * lap, fuel});
    }
    static std::string session_of(const std::optional<Winner>& winner) {
        return winner ? winner->snapshot->session_id : "none";
    }

    ManagedSetup setup = porsche_at_spa();
    // A deque, because adding at its end leaves the earlier elements where they are. The list
    // holds pointers to them and the tests hold references; a vector would break both as it grows.
    std::deque<DrivenSetup> kept;
    DrivenSetups driven;
};

TEST_F(Driven, a_winner_is_named_only_beyond_the_noise) {
    add(5, 92.10);
    SetupSnapshot& slower = add(6, 92.45).snapshot;
    // The next three are far faster at 80 but do not count: one has only 4 laps, one is a
    // proposal, and one was driven in another session.
    add(7, 80, 4);
    add(8, 80).snapshot.is_proposal = true;
    add(9, 80, 10, practice_dry);
    // The gap is 92.45 - 92.10 = 0.35, just too small. The margin equals 2 × 0.4 × sqrt(1/10 +
    // 1/10), for a spread of 0.4 and ten laps on either side.
    EXPECT_EQ(session_of(learned_winner(driven, race_dry)), "none");  // the margin is 0.358
    slower.lap_spread.reset();
    EXPECT_EQ(session_of(learned_winner(driven, race_dry)), "1");  // and now 0.3
    // The two setups differ in the wing alone, so a single lever is marked as decided.
    EXPECT_EQ(learned_winner(driven, race_dry)->decided.to_ulong(), 1);
}

TEST_F(Driven, laps_are_compared_at_the_same_fuel) {
    DrivenSetup &light = add(5, 0), &heavy = add(6, 0);
    // Taken as they are, the laps at 91 make the first setup look faster. They were driven with 15
    // of fuel against 45, so they prove nothing.
    drive(light, 9, 91, 15);
    drive(heavy, 9, 92, 45);
    // Four laps near the other's fuel are too few for a comparison. The fifth, at 49, completes
    // them, and then 92.6 loses to 92.
    drive(light, 4, 92.6, 41);
    EXPECT_EQ(session_of(fuel_matched_setup(driven, race_dry)), "none");
    drive(light, 1, 92.6, 49);
    EXPECT_EQ(session_of(fuel_matched_setup(driven, race_dry)), "2");
    // The newest setup is the slower one, so the regression points back to the heavy one as what
    // to return to.
    EXPECT_EQ(find_regression(driven, race_dry).value().before, &heavy);
}

TEST_F(Driven, other_cars_and_old_tires_make_no_setup_slower) {
    // The qualifying setup is a second faster on the same fuel, yet it must not count against a
    // race setup.
    DrivenSetup &newest = add(5, 101), &qualifying = add(6, 100, 10, qualifying_dry);
    drive(newest, 9, 101, 15);
    drive(qualifying, 9, 100, 15);
    EXPECT_FALSE(find_regression(driven, race_dry));
    EXPECT_FALSE(fuel_matched_setup(driven, race_dry));

    DrivenSetup& race_before = add(6, 101);
    drive(race_before, 9, 100, 15);
    // Twelve laps after a stop the tyres are another matter, so these laps are not set against the
    // newest ones. With 2 in place of 12 the same times are comparable.
    for (database::LapFuelRow& lap : race_before.laps) lap.laps_since_pits = 12;
    EXPECT_FALSE(fuel_matched_setup(driven, race_dry));
    for (database::LapFuelRow& lap : race_before.laps) lap.laps_since_pits = 2;
    EXPECT_EQ(find_regression(driven, race_dry).value().before->snapshot.rear_wing, 6);
}

TEST_F(Driven, a_good_evening_makes_no_setup_faster) {
    struct Case {
        double lost;
        int evenings;  // on each of two setups
        bool is_found;
    };
    // A gap of 0.18 between two single evenings may be the evening itself; repeated over two
    // evenings for each setup it counts. A gap of 0.3 is enough after one.
    for (const auto& [lost, evenings, is_found] :
         {Case{0.18, 1, false}, Case{0.18, 2, true}, Case{0.3, 1, true}}) {
        driven.clear();
        for (const std::int32_t wing : {6, 5})
            for (int evening = 0; evening < evenings; ++evening) {
                const double seconds = wing == 6 ? 100 + lost : 100;
                DrivenSetup& added = add(wing, seconds);
                // The laps are made so even that the spread cannot explain the gap. What holds the
                // verdict back is the number of evenings.
                added.snapshot.lap_spread = 0.05;
                drive(added, 10, seconds, 45);
            }
        EXPECT_EQ(find_regression(driven, race_dry).has_value(), is_found) << lost << ", " << evenings;
    }
}

TEST_F(Driven, a_hot_track_makes_no_setup_slower) {
    const auto drive_in = [&](std::int32_t wing, double seconds, std::optional<std::int32_t> track_temp) {
        DrivenSetup& added = add(wing, seconds, 9, practice_dry);
        drive(added, 9, seconds, 45);
        for (database::LapFuelRow& lap : added.laps) lap.track_temp = track_temp;
    };
    // The newer run had a track of 38 degrees. Against 26 the heat may explain the 0.8 that was
    // lost, against 36 it does not, and where the temperature is unknown the times are compared as
    // they are.
    for (const auto& [before, is_found] :
         {std::pair(std::optional(26), false), {std::optional(36), true}, {std::nullopt, true}}) {
        driven.clear();
        drive_in(7, 100.8, 38);
        drive_in(5, 100, before);
        EXPECT_EQ(find_regression(driven, practice_dry).has_value(), is_found) << before.value_or(0);
        EXPECT_EQ(learned_winner(driven, practice_dry).has_value(), is_found) << before.value_or(0);
    }
    driven.clear();
    drive_in(5, 100.8, 38);
    drive_in(7, 100.8, 24);
    drive_in(5, 100, 26);
    // Wings 7 and 5 can be compared on the two cool evenings, at 24 and 26, and 5 wins by 0.8. The
    // newest run has that wing too, so it is the one named, although its own hot laps were slow.
    EXPECT_EQ(session_of(fuel_matched_setup(driven, practice_dry)), driven.front()->snapshot.session_id)
        << "they were compared on another evening";
}

TEST_F(Driven, a_hot_evening_between_makes_him_no_other_driver) {
    const auto drive_in = [&](std::int32_t wing, double seconds, std::int32_t track_temp) {
        DrivenSetup& added = add(wing, seconds, 9, practice_dry);
        drive(added, 9, seconds, 45);
        for (database::LapFuelRow& lap : added.laps) lap.track_temp = track_temp;
    };
    drive_in(7, 100.8, 24);
    // The same wing 5 was slow here at 40 degrees. Read without the temperature, this would
    // suggest that the driver had lost pace and that wing 7 was not to blame for its 100.8.
    drive_in(5, 101.2, 40);
    drive_in(5, 100, 24);
    const auto found = find_regression(driven, practice_dry);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->before->snapshot.rear_wing, 5);
}

TEST_F(Driven, what_cost_much_time_in_practice_is_taken_back_for_qualifying) {
    // Both losses are found in practice, but only 1.2 is beyond chance, and only that one is
    // carried over into qualifying.
    for (const auto& [lost, is_found] : {std::pair(0.6, false), {1.2, true}}) {
        driven.clear();
        DrivenSetup &last = add(7, 0, 10, practice_dry), &best = add(5, 0, 10, practice_dry);
        for (int lap = 0; lap < 9; ++lap) {
            // The laps go 100, 100.3, 100.6 and round again, a scatter wide enough for a loss of
            // 0.6 to be luck.
            best.laps.push_back({lap, 100 + 0.3 * (lap % 3), 45});
            last.laps.push_back({lap, 100 + 0.3 * (lap % 3) + lost, 45});
        }
        last.snapshot.created_at = 2;
        // Qualifying has only this one setup, so a regression found there can come only from
        // practice.
        drive(add(6, 0, 10, qualifying_dry), 6, 99, 15);
        const auto found = find_regression(driven, practice_dry);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->before, &best);
        EXPECT_EQ(found->is_beyond_chance, is_found) << lost;
        EXPECT_EQ(find_regression(driven, qualifying_dry).has_value(), is_found) << lost;
    }
}

TEST_F(Driven, what_the_next_file_goes_back_from_was_slower) {
    DrivenSetup &newest = add(5, 92.5), &before = add(6, 92);
    // The fuel loads of 15 and 45 leave no laps to match, so the medians decide: 0.5 is beyond the
    // margin, and the 0.1 further down is not.
    drive(newest, 9, 92.5, 15);
    drive(before, 9, 92, 45);
    newest.snapshot.created_at = 2;
    before.snapshot.created_at = 1;
    EXPECT_EQ(session_of(learned_winner(driven, race_dry)), "2");
    EXPECT_EQ(find_regression(driven, race_dry).value().before, &before);
    newest.snapshot.median_lap_time = 92.1;
    EXPECT_FALSE(find_regression(driven, race_dry)) << "chance";
}

TEST_F(Driven, what_was_never_compared_was_not_slower) {
    const auto drive_in = [&](VariantKey variant, std::int32_t wing, std::int32_t laps, double seconds) {
        DrivenSetup& added = add(wing, seconds, laps, variant);
        drive(added, laps, seconds, 45);
        // Counts down from -1, so each setup added later is the older one by date as well.
        added.snapshot.created_at = -static_cast<std::int64_t>(kept.size());
    };
    drive_in(race_dry, 5, 9, 101);
    drive_in(practice_dry, 5, 3, 100);  // before the race
    drive_in(practice_dry, 6, 9, 100);
    drive_in(practice_dry, 7, 9, 100.8);
    // Wing 7 gets another fuel load than the rest, so that only the medians can tell 6 and 7
    // apart.
    for (DrivenSetup& each : kept)
        if (each.snapshot.rear_wing == 7)
            for (database::LapFuelRow& lap : each.laps) lap.fuel = 15;
    EXPECT_EQ(session_of(learned_winner(driven, practice_dry)), "3");
    // Wing 6 did beat 7, but the newest practice setup has wing 5, with three laps too few to be
    // judged. It has lost to nothing, so nothing is taken back and the next setup keeps it.
    EXPECT_FALSE(find_regression(driven, practice_dry));
    build_race_companion(setup, practice_dry, driven, known_car(GameKind::ACC, setup.car));
    EXPECT_EQ(setup.values.rear_wing, 5);
}

TEST_F(Driven, a_balance_that_was_driven_for_long_may_go_a_click_further) {
    const std::int32_t usual = setup.values.front_arb;
    // The bar was driven two clicks below the usual. With 19 laps the band ends there; from 20
    // laps on it reaches one click further.
    for (const auto& [laps, softest] : {std::pair(19U, usual - 2), {20U, usual - 3}}) {
        driven.clear();
        // A copy, so that the second round does not start from what the first one made.
        ManagedSetup next = setup;
        DrivenSetup& seen = add(setup.values.rear_wing, 92);
        seen.snapshot.arb_front = usual - 2;
        seen.snapshot.slides.laps = laps;
        build_race_companion(next, race_dry, driven, known_car(GameKind::ACC, setup.car));
        EXPECT_EQ(next.variant(race_dry).seed_bands[Slot::arb_front].low, softest) << laps;
        // Only the band has grown. The setup itself starts from the bar that was driven.
        EXPECT_EQ(next.values.front_arb, usual - 2);
    }
}

TEST_F(Driven, another_drivers_laps_say_nothing_of_a_setup) {
    // The older setup did 92. A loss of 1.5 can come from the setup; 2.5 is too much for that, and
    // the laps are taken for those of somebody else.
    for (const auto& [seconds, is_found] : {std::pair{93.5, true}, {94.5, false}}) {
        driven.clear();
        drive(add(5, seconds), 9, seconds, 15);
        drive(add(6, 92), 9, 92, 15);
        EXPECT_EQ(learned_winner(driven, race_dry).has_value(), is_found);
        EXPECT_EQ(fuel_matched_setup(driven, race_dry).has_value(), is_found);
        EXPECT_EQ(find_regression(driven, race_dry).has_value(), is_found);
    }
}

TEST_F(Driven, who_was_quick_on_the_same_file_is_slower_for_another_reason) {
    constexpr std::int64_t day = 86'400;
    const auto evening = [&](std::int32_t wing, double seconds, std::int64_t at) {
        DrivenSetup& added = add(wing, seconds);
        drive(added, 10, seconds, 45);
        added.snapshot.created_at = at * day;
    };
    // Wing 7 did 92.4 ten days earlier, so the 94.0 of the newest run cannot be the fault of the
    // file. Neither its own older run nor wing 8 at 92.5 makes a case against it.
    evening(7, 94.0, 20);  // with an injured wrist, say
    evening(7, 92.4, 10);
    evening(8, 92.5, 6);
    EXPECT_FALSE(find_regression(driven, race_dry));
    EXPECT_FALSE(fuel_matched_setup(driven, race_dry));
    EXPECT_FALSE(learned_winner(driven, race_dry));

    // The list runs from new to old, so it is emptied, given the newer evening first, and then
    // filled up again with the earlier ones.
    const DrivenSetups before = std::exchange(driven, {});
    evening(6, 94.6, 24);  // what is slower than today's pace still goes back
    driven.insert(driven.end(), before.begin(), before.end());
    // Against 94.0, the pace he has now, 94.6 is still slower, so it goes back to wing 7.
    EXPECT_EQ(find_regression(driven, race_dry).value().before->snapshot.rear_wing, 7);

    driven.clear();
    // The 1.1 lost to the older setup would count otherwise, but 50 days lie between the two.
    evening(6, 93.5, 60);  // after a long break
    evening(7, 92.4, 10);
    EXPECT_FALSE(find_regression(driven, race_dry));
}

TEST_F(Driven, a_run_ends_with_the_first_stop_after_a_new_file) {
    const std::vector<database::TimelineLap> laps{{},         {100, 100}, {200, 100},
                                                  {305, 100}, {411, 100}, {511, 100, true}};
    // From 150 the answer is 305, the first entry that is further from the one before it than its
    // second number says: 105 instead of 100. From 420 only the flagged entry follows, and 420
    // itself comes back.
    EXPECT_EQ(end_of_run(laps, 150), 305);
    EXPECT_EQ(end_of_run(laps, 420), 420);
}

TEST_F(Driven, only_a_ranked_lever_goes_far_from_the_baseline_and_a_missing_column_is_held) {
    SetupSnapshot& latest = add(9, 93).snapshot;
    // A preload of 9 against a baseline of 3, in the slow and in the fast setup alike, so no
    // comparison speaks for it.
    latest.diff_preload = 9;
    latest.camber.reset();
    SetupSnapshot& fastest = add(1, 92).snapshot;
    fastest.diff_preload = 9;
    fastest.camber.reset();
    fastest.brake_duct_front = 0;
    fastest.brake_bias = 56.3F;
    setup.values.diff_preload = 3;
    const KnownCar car = known_car(GameKind::ACC, setup.car);
    // Nothing was driven in qualifying, so the preload of 9 comes over unchecked with the rest. It
    // is set back to 3 afterwards so that the race starts from the baseline again.
    build_race_companion(setup, qualifying_dry, driven, car);  // it borrows the race's winner, whole
    EXPECT_EQ(setup.values.diff_preload, 9);
    setup.values.diff_preload = 3;
    build_race_companion(setup, race_dry, driven, car);
    const SetupValues& v = setup.values;
    // The wing follows the winner to 1. The preload moves only two clicks from its baseline, from
    // 3 to 5 and not to 9. The duct does not follow to 0, and the camber, which no driven setup
    // recorded, remains at 20.
    EXPECT_THAT((std::array{v.rear_wing, v.diff_preload, v.brake_duct_front, v.camber[0]}),
                ElementsAre(1, 5, 3, 20));
    auto& bands = setup.variant(race_dry).seed_bands;
    // The wing's band lies two clicks around the winner's 1 and is not cut off at zero. The
    // preload's lies around the baseline's 3. The bias is counted in tenths: 56.3 gives 553 to
    // 573.
    EXPECT_THAT((std::array{bands[Slot::rear_wing], bands[Slot::diff_preload], bands[Slot::brake_bias]}),
                ElementsAre(SeedBand{-1, 3}, SeedBand{1, 5}, SeedBand{553, 573, true}));
}

TEST(ColdPressures, the_best_source_that_there_is_sets_them) {
    using Psi = PerWheel<float>;
    const auto reference = [](Psi cold, float confidence) {
        return database::TirePressureReference{{}, 29, cold, {27.1F, 27.1F, 27.1F, 27.1F}, 27, confidence};
    };
    // The defaults stand for a history of 20 laps without hot pressures; cases override what they
    // are about.
    const auto history = [](Psi gains, float hot = 0, std::uint32_t laps = 20) {
        return std::vector{database::SetupHistoryRecord{
            .avg_hot_pressure = {hot, hot, hot, hot}, .avg_pressure_gain = gains, .total_laps = laps}};
    };
    // The pressures that come out for a dry practice when no record can be used.
    const Psi ones{1, 1, 1, 1}, sixes{6, 6, 6, 6}, low{22, 25, 25, 25}, estimate{25.9F, 25.9F, 25.6F, 25.6F};
    using enum PressureOutcome;
    // A reference of 25 comes out as 25.5 where it is used; with NAN as its confidence the
    // history's 26 takes over. The 22 on one wheel is replaced by the estimate unless hot
    // pressures from the history support it. Gains that are tiny or uneven, or that come from 4
    // laps, change nothing. In the wet a gain of 6 is capped after 39 laps and applied in full
    // after 40.
    for (const auto& [records, variant, psi, outcome] :
         std::vector<std::tuple<PressureRecords, VariantKey, Psi, PressureOutcome>>{
             {{}, practice_dry, estimate, plain},
             {{}, practice_wet, {27.1F, 27.1F, 27, 27}, plain},
             {{reference({25, 25, 25, 25}, 0.5F), history(ones)},
              practice_dry,
              {25.5F, 25.5F, 25.5F, 25.5F},
              plain},
             {{reference({25, 25, 25, 25}, NAN), history(ones)}, practice_dry, {26, 26, 26, 26}, plain},
             {{reference(low, 1), {}}, practice_dry, {25.9F, 25.5F, 25.5F, 25.5F}, estimated},
             {{reference(low, 1), history({}, 27.9F)}, practice_dry, {22.5F, 25.5F, 25.5F, 25.5F}, plain},
             {{reference({}, 0), history({}, 27)}, practice_dry, {20.3F, 20.3F, 20.3F, 20.3F}, capped},
             {{{}, history({0.3F, 0.4F, 0.2F, 0.1F})}, practice_dry, estimate, plain},
             {{{}, history({1.2F, 9, 0, 1.5F})}, practice_dry, estimate, plain},
             {{{}, history(ones, 0, 4)}, practice_dry, estimate, plain},
             {{{}, history(sixes, 31, 39)}, practice_wet, {27, 27, 27, 27}, capped},
             {{{}, history(sixes, 31, 40)}, practice_wet, {25, 25, 25, 25}, plain}}) {
        const LogCapture log;
        ManagedSetup setup = porsche_at_spa();
        setup.variant(variant).fuel_l = 50;
        // None of the dry cases expects 24, so pressures that were left untouched would be
        // noticed.
        setup.variant(practice_dry).tyre_pressures_psi.fill(24);
        const KnownCar car = known_car(GameKind::ACC, setup.car);
        const auto learned = learned_gain_cold_pressures(records, car, "spa", variant.wet, 24);
        EXPECT_EQ(apply_baseline_pressures(setup, variant, learned, car, {24, 30}), outcome) << log.text();
        EXPECT_THAT(setup.variant(variant).tyre_pressures_psi, are_psi(psi)) << log.text();
    }
}

TEST(LiveValues, they_reach_both_weathers_of_a_race_but_not_from_the_wrong_tyres) {
    ManagedSetup setup = porsche_at_spa();
    const ManagedSetup before = setup;
    // Neither call may change anything: the first reports wet tyres for a dry variant, the second
    // numbers outside what the car has.
    apply_live_electronics_to_variant(setup, race_dry, {telemetry::Tyre::wet, {9, 0, 9, 0}, 57});
    apply_live_electronics_to_variant(setup, race_dry, {telemetry::Tyre::dry, {0, 0, 13, 0}, 95});
    EXPECT_TRUE(setup == before);
    apply_live_electronics_to_variant(setup, race_dry, {telemetry::Tyre::dry, {9, 0, 9, 0}, 57});
    apply_live_electronics_to_variant(setup, practice_dry, {telemetry::Tyre::dry, {9, 0, 9, 0}, 57});
    for (const VariantKey key : variant_keys) {
        // Values from the dry race reach its wet variant too, while those from practice stay in
        // the dry practice.
        const bool is_reached = key.session == SessionKind::race || key == practice_dry;
        EXPECT_EQ(setup.values_in(key).tc == 9 && setup.values_in(key).brake_bias == 57, is_reached)
            << key.text();
    }
}

TEST(ValueDisplay, a_value_is_shown_as_the_garage_shows_it) {
    const char* porsche = "porsche_992_gt3_r";
    EXPECT_EQ(setup_value_display({}, "", "pressure_rr"), (ValueDisplay{"psi", 1, 0, 1}));
    EXPECT_EQ(setup_value_display({}, "", "rear_wing").unit, "");
    // Units depend on game and car: the height is in millimetres here, counted from 53, while the
    // next car's preload is shown in plain clicks.
    EXPECT_EQ(setup_value_display(GameKind::ACC, porsche, "ride_height_front"), (ValueDisplay{"mm", 1, 53}));
    EXPECT_EQ(setup_value_display(GameKind::ACC, "bmw_m2_cs_racing", "diff_preload").unit, "clicks");
    // AC has no lever of that name in this view, so the value is shown under another part.
    EXPECT_EQ(setup_value_display(GameKind::AC, "", "diff_preload").part, "diff_power");
    EXPECT_EQ(setup_value_display(GameKind::ACEvo, "", "toe_front"), (ValueDisplay{"deg", 0.01F, 0, 2}));
    EXPECT_EQ(setup_value_display(GameKind::ACEvo, "", "arb_rear").unit, "");
}

}
}
