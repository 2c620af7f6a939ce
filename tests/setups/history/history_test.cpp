/*
 * Exercises what is learnt from driving: the telemetry history of a car on a track, and the plans
 * made from the issues found there. The History tests feed laps to a HistoryKeeper and read the
 * stored row back; MergedHistory combines such rows without a database. The Plans tests record
 * sessions, written setup files and issues, mark those issues as weighed, skipped or applied, and
 * check what a plan still shows the driver. They rely on a clock that moves with each record,
 * since the newest session or issue often decides.
 */
#include "base/texts.h"
#include "database/driving/car_models.h"
#include "database/driving/session_history.h"
#include "database/driving/sessions_and_laps.h"
#include "database/setups/issues.h"
#include "database/setups/plans.h"
#include "database/setups/snapshots.h"
#include "database/store.h"
#include "setups/history/fold.h"
#include "setups/history/merged.h"
#include "setups/issues/lever_history.h"
#include "setups/planned_changes.h"
#include "simulator/floats.h"

#include <gmock/gmock.h>

namespace setups {
namespace {

using enum SetupParameter;

class History : public StoreTest {
protected:
    History() {
        frame.tyre_compound_name = "DRY";
        frame.tyre_pressure = simulator::all_wheels(27);
        frame.cold_tyre_pressure = simulator::all_wheels(25);
        frame.tyre_surface_temp = simulator::all_wheels(85);
    }
    // `lap` sees `frame` as it is at the time of the call: tests change `frame` between two laps
    // and expect the change to count.
    void add(std::int64_t session = 1) { keeper.add_lap(db, seat, session, lap); }
    // Fails the test if the row cannot be read; an empty result means that there is none. The
    // suffix asks for the row of other conditions.
    std::optional<SetupHistoryRecord> stored(std::string_view suffix = "") {
        return load_setup_telemetry_history(db, {seat.stored_car(), seat.stored_track()}, suffix).value();
    }

    const Seat seat = seat_of(names::GameKind::ACC, "porsche_992_gt3_r", "Spa");
    telemetry::TelemetryData frame;
    LapObservation lap{.at_line = frame, .fuel_used = 3};
    HistoryKeeper keeper;
    LogCapture log;
};

TEST_F(History, a_lap_weighs_a_tenth_and_what_cannot_be_true_nothing) {
    lap.evidence.events[Event::slow_understeer] = 10;
    lap.evidence.transients = {
        .front_load_ratio = 0.4F, .oscillation_mm_s2 = {2, 2}, .oscillation_samples = 100};
    lap.kerbs = {1, 0.8F, 0.8F};
    add();
    // The second lap mixes a plausible wheel with impossible ones. 28 counts as a tenth: 0.9 * 27
    // + 0.1 * 28 = 27.1. The 60 and the NAN are left out, so these wheels stay at 27.
    frame.tyre_pressure = telemetry::Wheels{28, 60, NAN, 24};
    frame.tyre_surface_temp = telemetry::Wheels{INFINITY, 85, 85, 85};
    lap.evidence.events[Event::slow_understeer] = 20;
    lap.evidence.transients = {
        .front_load_ratio = NAN, .oscillation_mm_s2 = {4, 4}, .oscillation_samples = 300};
    lap.kerbs = {3, 0.4F, 0.5F};
    lap.fuel_used = 2;
    add();
    const SetupHistoryRecord row = stored().value();
    using testing::FloatNear, testing::Pointwise;
    EXPECT_EQ(row.condition_key, "practice_dry_dry");
    EXPECT_THAT(row.avg_hot_pressure, Pointwise(FloatNear(1e-4F), {27.1F, 27.0F, 27.0F, 26.7F}));
    // The last wheel was below its cold pressure, 24 against 25. Its gain of -1 is left out,
    // whereas its hot pressure counted: 26.7.
    EXPECT_THAT(row.avg_pressure_gain, Pointwise(FloatNear(1e-4F), {2.1F, 2.0F, 2.0F, 2.0F}));
    // Not everything is blended by a tenth. Oscillation is a mean square weighted by samples: (100
    // * 4 + 300 * 16) / 400 = 13. Kerbs are weighted by their number, (1 * 0.8 + 3 * 0.4) / 4 =
    // 0.5, and the peak keeps the highest. Fuel is blended, 0.9 * 3 + 0.1 * 2 = 2.9, beside its
    // lowest and highest.
    EXPECT_THAT(
        (std::array{row.avg_tire_temp[0], row.avg_front_load_ratio, row.understeer_by_band.value()[0],
                    row.avg_oscillation_rear_mm_s2, row.avg_kerb_impact_severity,
                    row.peak_kerb_impact_severity, row.avg_fuel_per_lap, row.min_fuel_per_lap,
                    row.max_fuel_per_lap}),
        Pointwise(FloatNear(1e-4F), {85.0F, 0.4F, 11.0F, std::sqrt(13.0F), 0.5F, 0.8F, 2.9F, 2.0F, 3.0F}));
    EXPECT_EQ(std::pair(row.total_laps, row.total_sessions), std::pair(2U, 1U));
    // The session number tells the keeper that a new session has begun; the two laps before it
    // shared one.
    add(2);
    EXPECT_EQ(stored()->total_sessions, 2);
}

TEST_F(History, laps_on_the_wrong_tyre_are_left_out) {
    frame.session.track_grip_is_surface = true;
    // Each reason is met by two laps and must be logged once, so that a long stint does not fill
    // the log.
    for (const auto& [tyre, grip, why] : {std::tuple{"Inter", 3, "the line has dried"},
                                          {"DRY", 4, "the damp line"},
                                          {"DRY", 5, "does not match"}}) {
        frame.tyre_compound_name = tyre;
        frame.session.track_grip = grip;
        add();
        add();
        EXPECT_EQ(log.count(why), 1) << why;
    }
    EXPECT_FALSE(stored());
    // The grip of 5 from the last round still stands, and now the tyre suits it. The lap is
    // stored, under the key for wet conditions.
    frame.tyre_compound_name = "WET";
    add();
    EXPECT_TRUE(stored("practice_wet_wet"));
}

TEST_F(History, a_game_without_pressures_still_teaches_what_a_lap_burns) {
    // Reads the fuel figure alone, with 0 for unknown, because stored() does not show a row that
    // has only fuel.
    const auto fuel = [&] {
        const auto known = get_historical_fuel(db, {seat.stored_car(), seat.stored_track()}, "dry").value();
        return known ? known->litres_per_lap : 0;
    };
    frame.tyre_pressure = {};
    lap.fuel_used.reset();
    add();
    EXPECT_EQ(fuel(), 0);
    lap.fuel_used = 3;
    add();
    EXPECT_EQ(fuel(), 3);
    EXPECT_FALSE(stored()) << "nothing is known of the car's balance";
    EXPECT_TRUE(list_setup_history_combos(db).value().empty());

    frame.tyre_pressure = simulator::all_wheels(27);
    lap.evidence.events[Event::front_lockup] = 4;
    add();
    // The first lap with pressures starts the averages: the lockup rate is 4, not a tenth of it
    // blended into a row of zeros. Fuel has two samples, as the earlier lap counted for it.
    const SetupHistoryRecord row = stored().value();
    EXPECT_EQ(std::tuple(row.total_laps, row.lockup_rate_front, row.fuel_consumption_samples),
              std::tuple(1U, 4.0F, 2U));
}

TEST_F(History, nothing_is_saved_over_what_cannot_be_read) {
    add();
    // Puts a word where a number belongs, so that the row exists but can no longer be loaded.
    ASSERT_TRUE(db.run("UPDATE setup_telemetry_history SET avg_lateral_g = 'much'"));
    add();
    // Asked with plain SQL, since loading the row would fail. A count still at 1 shows that the
    // keeper did not take the unreadable row for a missing one and start afresh.
    EXPECT_EQ(db.first_row<std::int64_t>("SELECT total_laps FROM setup_telemetry_history").value(), 1);
    EXPECT_TRUE(log.has("saves suppressed"));
}

TEST(MergedHistory, each_row_counts_by_its_laps_where_it_has_measured) {
    std::vector<SetupHistoryRecord> rows(2);
    // A zero stands for "not measured". The two rows measured different things, so that each field
    // shows which rows counted for it.
    rows[0] = {.condition_key = "practice_dry_dry",
               .avg_hot_pressure = {27, 27, 0, 0},
               .tc_activation_rate = 90,
               .understeer_by_band = {{1, 2, 3}},
               .avg_lateral_g = 2,
               .total_laps = 10,
               .avg_oscillation_front_mm_s2 = 2,
               .oscillation_samples = 100,
               .track_layout = "gp"};
    rows[1] = {.avg_hot_pressure = {28, 0, 28, 0},
               .tc_activation_rate = 4,
               .understeer_by_band = {{3, 2, 1}},
               .total_laps = 30,
               .avg_oscillation_front_mm_s2 = 4,
               .oscillation_samples = 300,
               .avg_fuel_per_lap = 3,
               .min_fuel_per_lap = 2.5F,
               .fuel_consumption_samples = 5,
               .aid_rates_debounced = true};
    const SetupHistoryRecord merged = merge_setup_history(rows);
    EXPECT_EQ(merged.condition_key, "practice_dry_dry+merged");
    // By laps, the first wheel is (10 * 27 + 30 * 28) / 40 = 27.75. The next two were measured in
    // one row each and take that value whole; the last was measured in neither and stays 0.
    EXPECT_THAT(merged.avg_hot_pressure, testing::ElementsAre(27.75, 27, 28, 0));
    EXPECT_THAT(merged.understeer_by_band.value(), testing::ElementsAre(2.5, 2, 1.5));
    // A layout that only one of the rows names is not claimed for the merged one.
    EXPECT_FALSE(merged.oversteer_by_band || merged.track_layout);
    // The rate of 90 comes from a row without debounced rates and is left out beside one that has
    // them; by laps the result would have been 25.5.
    EXPECT_THAT((std::array{merged.tc_activation_rate, merged.avg_lateral_g, merged.avg_fuel_per_lap,
                            merged.min_fuel_per_lap}),
                testing::ElementsAre(4, 2, 3, 2.5));
    // Weighted by samples and not by laps: (100 * 4 + 300 * 16) / 400 = 13, as within a single
    // row.
    EXPECT_FLOAT_EQ(merged.avg_oscillation_front_mm_s2, std::sqrt(13.0F));
    EXPECT_EQ(merged.total_laps, 40);
}

class Plans : public StoreTest {
protected:
    // Moves the clock an hour on, so that no two sessions start at the same time and their order
    // is certain. The laps are completed because only then do they have a time.
    std::int64_t session(std::string_view game, int timed_laps = 0) {
        clock.advance(std::chrono::hours(1));
        const auto id = db.insert(
                              "INSERT INTO sessions (track_name, car_name, started_at, game) "
                              "VALUES ('spa', ?1, ?2, ?3)",
                              car.display_name(), db.now(), game)
                            .value();
        for (int lap = 1; lap <= timed_laps; ++lap) {
            const auto row = create_lap(db, {id, lap, 180, {}, car.text}).value();
            EXPECT_TRUE(complete_lap(db, row, {100}));
        }
        return id;
    }
    // Records that a setup file was written in this session. To a plan this makes the car one that
    // gets exports.
    void write_file(std::int64_t in) {
        EXPECT_TRUE(insert_setup_snapshot(
            db,
            {.car = car.text, .track = "spa", .session_id = std::to_string(in), .setup_hash = "race_dry"}));
    }
    // `filed` rises twice when no type is given: the first issue is kind_1 on lap 10, the next
    // kind_3 on lap 20. So issues are separate findings unless a test names their type.
    std::int64_t file(std::int64_t in, std::string action, std::uint8_t confidence = 50,
                      std::string description = "Why.", std::string type = {}) {
        clock.advance(std::chrono::seconds(1));
        return insert_setup_issue(
                   db, {.session_id = in,
                        .issue_type = type.empty() ? fmt::format("kind_{}", ++filed) : std::move(type),
                        .description = std::move(description),
                        .confidence = confidence,
                        .lap_number = 5 * ++filed,
                        .action_json = std::move(action)})
            .value();
    }
    std::int64_t file(std::int64_t in, SetupAction action, std::uint8_t confidence = 50,
                      std::string description = "Why.", std::string type = {}) {
        return file(in, setup_action_to_json(action), confidence, std::move(description), std::move(type));
    }
    std::vector<database::SetupPlan> plans(bool writes_files = true) {
        return get_setup_plans(db, texts, 2, writes_files, holds_for_any_setup).value();
    }

    names::CarName car{"porsche_992_gt3_r"};
    Texts texts{1};
    int filed = 0;
};

TEST_F(Plans, show_each_lever_once_and_count_what_no_export_has_weighed) {
    // driven_at is read between the two sessions, before the second moves the clock on.
    const std::int64_t acc = session("acc"), driven_at = db.now(), ams2 = session("ams2");
    write_file(acc);
    // Four issues argue about the wing, three for more and one for less; the splitter will be at
    // its limit, and the last action cannot be parsed.
    const std::array weighed{file(acc, increase(RearWing, 2), 80, "Loose."),
                             file(acc, increase(RearWing), 60, "Hot."),
                             file(acc, increase(RearWing), 55, "Hot."),
                             file(acc, decrease(RearWing), 70, "Slow."),
                             file(acc, decrease(Splitter)),
                             file(acc, "nonsense")};
    ASSERT_TRUE(mark_issues_evaluated(db, weighed));
    ASSERT_TRUE(record_issue_skip(db, weighed[0], "held"));
    ASSERT_TRUE(mark_issue_unachievable(db, weighed[4], "at its limit"));
    // These come after the weighing. The wing is already among the changes, so only the front bar
    // is awaiting an export, once for its two issues.
    for (const SetupParameter parameter : {RearWing, FrontArb, FrontArb}) file(acc, increase(parameter));
    for (const SetupParameter parameter : {TcLevel, AbsLevel, BrakeBias}) file(ams2, decrease(parameter));

    const auto all = plans();
    ASSERT_EQ(all.size(), 2);
    EXPECT_EQ(std::tuple(all[0].mode, all[0].changes.size(), all[0].awaiting_export),
              std::tuple("advisory", 2, 0));
    EXPECT_EQ(std::tuple(all[1].mode, all[1].changes.size(), all[1].awaiting_export, all[1].last_driven_at),
              std::tuple("export", 1, 1, driven_at));
    EXPECT_EQ(all[1].awaiting.at(0).parameter, "front_arb");
    // The most confident issue decides the direction and the amount. The others that agree add
    // their sentences, "Hot." only once, and the opposing "Slow." is dropped.
    const auto& wing = all[1].changes.at(0);
    EXPECT_EQ(std::tuple(wing.direction, wing.amount, wing.description, wing.held_back),
              std::tuple("increase", 2, "Loose. Hot.", "held"));
}

TEST_F(Plans, are_for_the_car_whatever_its_livery) {
    // Two names of a car with one remembered model. `filed` is 0 in the first round only, so each
    // round asks for a different lever and both can be counted.
    for (const char* livery : {"Penske 2025 #6:WEC", "Penske 2025 #7:WEC"}) {
        car = {livery};
        ASSERT_TRUE(remember_car_model(db, car, "Porsche_963 Hypercar"));
        const std::int64_t evening = session("lmu");
        write_file(evening);
        file(evening, increase(filed == 0 ? RearWing : FrontArb));
    }
    // A later evening without any issue. It still moves the date on which the car was last driven.
    session("lmu");
    const auto all = plans();
    ASSERT_EQ(all.size(), 1);
    EXPECT_EQ(std::tuple(all[0].awaiting_export, all[0].car_name, all[0].last_driven_at),
              std::tuple(2, car.display_name(), db.now()));
    const auto evenings = list_sessions(db, {.without_tips = true}).value();
    EXPECT_EQ(std::ranges::count(evenings, all[0].car_model, &database::SessionInfo::car_model), 3);
}

TEST_F(Plans, leave_the_changes_to_a_driver_who_gets_no_file) {
    const auto shown = [&](bool writes_files) {
        const auto all = plans(writes_files);
        return all.empty() ? "nothing" : fmt::format("{} {}", all[0].mode, all[0].changes.size());
    };
    const std::int64_t evo = session("ac_evo");
    file(evo, decrease(FrontArb));
    EXPECT_EQ(shown(true), "advisory 1") << "this car has never had one";
    // With a file on record the next export will take care of the issue, so it moves from the
    // changes to what is awaiting.
    write_file(evo);
    EXPECT_EQ(shown(true), "export 0");
    EXPECT_EQ(shown(false), "advisory 1") << "they are switched off";
}

TEST_F(Plans, promise_nothing_that_was_found_on_another_setup) {
    const std::int64_t acc = session("acc");
    write_file(acc);
    for (const SetupParameter parameter : {BrakeDuctFront, TirePressureFL}) file(acc, increase(parameter));
    EXPECT_EQ(plans().at(0).awaiting_export, 2);
    // Marks the setup in the files as one that the driver does not use. Of the two issues only one
    // holds for any setup, so only that one can still be promised for the next export.
    ASSERT_TRUE(db.run("UPDATE setup_snapshots SET is_ignored = 1"));
    EXPECT_EQ(plans().at(0).awaiting_export, 1);
    EXPECT_EQ(plans(false).at(0).changes.size(), 2) << "he makes them himself, on that setup";
}

TEST_F(Plans, of_one_finding_show_the_newest_sentence_until_a_session_no_longer_has_it) {
    const std::int64_t evening = session("f1", 30);
    // The same finding is recorded twenty times with a new sentence each time. It must stay one
    // change, and not twenty sentences in a row.
    for (int pass = 1; pass <= 20; ++pass)
        file(evening, decrease(FrontArb), 70, fmt::format("{} times a lap.", pass), "understeer");
    const auto first = plans();
    ASSERT_EQ(first.at(0).changes.size(), 1);
    EXPECT_EQ(first[0].changes[0].description, "20 times a lap.");
    // Four laps are too few to show that the problem is gone, and nine in another game say nothing
    // about this one. Five laps in the same game without the finding are enough.
    session("f1", 4);
    session("acc", 9);
    EXPECT_EQ(plans().size(), 1) << "too few laps, and another game";
    session("f1", 5);
    EXPECT_TRUE(plans().empty());
}

TEST_F(Plans, leave_out_what_the_driver_was_told_when_it_was_found_again) {
    const std::int64_t acc = session("acc", 12);
    write_file(acc);
    // Two records of one finding. The first is skipped as a duplicate of the second, so its fate
    // depends on what becomes of that one.
    const std::array found{file(acc, decrease(TcLevel), 65, "Once.", "tc_can_lower"),
                           file(acc, decrease(TcLevel), 65, "Never.", "tc_can_lower")};
    ASSERT_TRUE(mark_issues_evaluated(db, found));
    ASSERT_TRUE(record_issue_skip(db, found[0], "duplicate_in_batch"));
    EXPECT_EQ(plans().at(0).changes.size(), 1) << "not told yet";
    // Applying the second settles the first as well; otherwise the driver would be told again of a
    // change that he already has.
    ASSERT_TRUE(mark_issue_applied(db, found[1], {"race_dry"}));
    EXPECT_TRUE(plans().empty());
}

TEST_F(Plans, what_was_applied_or_tried_is_the_history_of_a_lever) {
    const std::int64_t acc = session("acc");
    for (int times = 0; times < 2; ++times) {
        // Both issues are marked as applied, but only `moved` has a recorded change. The lever was
        // moved once per round, which makes two times and not four.
        const auto moved = file(acc, increase(RearWing)), asked_for_the_same = file(acc, increase(RearWing));
        for (const auto id : {moved, asked_for_the_same})
            ASSERT_TRUE(mark_issue_applied(db, id, {"race_dry"}));
        ASSERT_TRUE(record_applied_change(db, moved, {.parameter = "rear_wing", .before = 3, .after = 4}));
    }
    // An action that cannot be parsed must not spoil the history of the others.
    ASSERT_TRUE(mark_issue_applied(db, file(acc, "nonsense"), {"race_dry"}));
    ASSERT_TRUE(mark_issue_unachievable(db, file(acc, decrease(RearWing)), "at its limit"));
    // Only filed, neither applied nor tried, so it must leave no trace in the history.
    file(acc, decrease(FrontArb));

    const LeverHistory levers = lever_history(db, car, {"spa"});
    using enum SetupDirection;
    EXPECT_EQ(levers.times_applied(RearWing, Increase), 2);
    // The attempt that failed at the limit is the latest, and counts as a direction although
    // nothing moved.
    EXPECT_EQ(levers.latest_direction(RearWing), Decrease);
    EXPECT_TRUE(levers.already_moved(RearWing, Decrease) && levers.exhausted(RearWing, Decrease));
    EXPECT_FALSE(levers.exhausted(RearWing, Increase) || levers.already_moved(FrontArb, Decrease));
}

}
}
