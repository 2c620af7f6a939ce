/*
 * Checks the stores behind the setup advice: issues and driver requests, telemetry history, setup
 * snapshots, tyre pressures, electronics preferences and the fuel of each lap. Most tests write
 * through a store's own functions, read back through its queries and look at the table directly
 * where a query would hide the difference. Issues, snapshots and lap fuel depend on sessions, so
 * those tests start one first. The game in `db.session_game` decides which histories and snapshots
 * are seen, and it stays set until something changes it.
 */
#include "base/record/json.h"
#include "database/coaching/mistakes.h"
#include "database/driving/driver.h"
#include "database/setups/balance_evidence.h"
#include "database/setups/electronics.h"
#include "database/setups/history.h"
#include "database/setups/issues.h"
#include "database/setups/lap_fuel.h"
#include "database/setups/snapshots.h"
#include "database/setups/tyre_pressures.h"

using namespace database;

namespace {

struct SetupStores : DrivingTest {
    const TrackName spa{"spa"};
    const CarName porsche{"Porsche 911 GT3 R"};
    // Files an issue for session 1, which must have been started, and returns its id, or 0 when it
    // was not stored.
    std::int64_t file(int lap, const char* type = "front_arb_too_stiff") {
        return insert_setup_issue(
                   db, {.session_id = 1, .issue_type = type, .lap_number = lap, .action_json = "{}"})
            .value();
    }
    // Counts the issues still offered for this car and track. A session passed as `live` narrows
    // the list.
    std::size_t offered(std::optional<std::int64_t> live = {}) {
        return get_setup_issues(db, porsche, spa, live).value().size();
    }
    // The condition key has to stay the same as the one `laps_in` asks for, or that finds nothing.
    SetupHistoryRecord history(std::uint32_t laps) {
        return {
            .car = porsche.text, .track = spa.text, .condition_key = "practice_dry_dry", .total_laps = laps};
    }
    // Reads the laps as the given game sees them, 0 if it has no history. It leaves `session_game`
    // changed, so a save after it goes to that game.
    std::uint32_t laps_in(const char* game) {
        db.session_game = game;
        return get_setup_history(db, {porsche, spa}, "practice_dry_dry")
            .value()
            .value_or(history(0))
            .total_laps;
    }
};

TEST_F(SetupStores, the_life_of_an_issue) {
    start({});
    const auto id = file(3);
    // The same issue one lap later is not filed again; two laps after the first, on lap 5, it is.
    EXPECT_EQ(file(4), 0);
    const auto second = file(5);
    EXPECT_EQ(get_issue_pass_indexes(db, 1, {"front_arb_too_stiff", ""}).value(), (std::vector{0, 1}));
    EXPECT_EQ(offered(), 2);
    // While session 1 is live, neither of its open issues is offered.
    EXPECT_EQ(offered(1), 0);
    // The same id twice counts as one issue.
    EXPECT_EQ(mark_issues_evaluated(db, std::array{id, id}), 1);
    EXPECT_EQ(record_issue_skip(db, id, "later"), true);
    EXPECT_EQ(mark_issue_applied(db, id, {"race_wet", 1, "[1]"}), true);
    // An applied issue is closed to the other changes: it cannot be applied again, given another
    // skip reason or superseded until the application is cleared.
    EXPECT_EQ(mark_issue_applied(db, id, {"race_wet", 1, "[1]"}), false);
    EXPECT_EQ(set_issue_skip_reason(db, id, "no"), false);
    EXPECT_EQ(supersede_issue(db, id), false);
    ASSERT_TRUE(record_applied_change(db, id, {.parameter = "arb", .range = {{10, 40}}, .filed = true}));
    const auto applied = list_applied_setup_issues(db, 5).value().at(0);
    // The type comes from the session the issue was filed in, not from the condition `race_wet`
    // under which it was applied.
    EXPECT_EQ(applied.session_type, "practice");
    EXPECT_EQ(applied.applied_range.value()[1], 40);
    EXPECT_EQ(applied.applied_filed, true);
    EXPECT_FALSE(applied.taken_back);
    EXPECT_EQ(offered(1), 1);
    // The action that was really applied replaces the `{}` the issue was filed with.
    EXPECT_EQ(get_applied_setup_actions(db, porsche, spa).value().at(0).action_json, "[1]");
    // The issue was applied in the wet, so the dry query must find 0 actions and the wet one 1;
    // `wet` itself serves as the expected count.
    for (const bool wet : {false, true})
        EXPECT_EQ(get_issue_actions_applied_in(db, porsche, spa, {0, db.now()}, wet).value().size(), wet);
    EXPECT_EQ(first_applied_at_after(db, 1, 0).value(), db.now());
    EXPECT_EQ(get_unproven_applied_actions(db, porsche, spa).value().size(), 1);
    // One lap in a later session is enough to take the change off the unproven list.
    drive({.session = start({})});
    EXPECT_TRUE(get_unproven_applied_actions(db, porsche, spa).value().empty());
    // Only the session that applied the change can clear it, so 2 is refused and 1 accepted.
    EXPECT_EQ(clear_issue_applied(db, id, 2), false);
    EXPECT_EQ(clear_issue_applied(db, id, 1), true);
    // Clearing has reopened the issue, so it can be marked now, but just once. With the second
    // issue superseded nothing is left to offer.
    EXPECT_EQ(mark_issue_unachievable(db, id, "at its limit"), true);
    EXPECT_EQ(mark_issue_unachievable(db, id, "once more"), false);
    EXPECT_EQ(supersede_issue(db, second), true);
    EXPECT_EQ(offered(), 0);
}

class DriverRequests : public SetupStores {
protected:
    // Starts session 1, in which `ask` files its requests. The base fixture is already built at
    // this point.
    DriverRequests() { start({}); }
    // Files one request of the driver for a step of traction control. The direction is part of the
    // issue type, so opposite requests have different types. A failed assertion in here ends only
    // this helper, not the test that called it.
    void ask(const char* direction, std::optional<std::string> evidence = {}) {
        const std::string action =
            fmt::format(R"({{"parameter":"tc_level","direction":"{}","amount":1.0}})", direction);
        ASSERT_TRUE(file_driver_request(db, {.session_id = 1,
                                             .issue_type = fmt::format("driver_tc_level_{}", direction),
                                             .telemetry_evidence = std::move(evidence),
                                             .source = "driver",
                                             .action_json = action}));
    }
};

TEST_F(DriverRequests, are_taken_back_by_the_opposite) {
    // Lists direction and amount of the requests that have not been superseded, as JSON text.
    const auto open = [&] {
        return db
            .rows<std::string>(
                "SELECT json_extract(action_json, '$.direction', '$.amount') "
                "FROM setup_issues WHERE superseded_at IS NULL")
            .value();
    };
    // Two steps up and one down leave one step up. The next step down cancels that, and only the
    // one after it, with nothing left to cancel, stands as a request of its own.
    for (const char* direction : {"increase", "increase", "decrease"}) ask(direction);
    EXPECT_EQ(open(), std::vector<std::string>{R"(["increase",1.0])"});
    ask("decrease");
    EXPECT_EQ(open(), std::vector<std::string>{});
    ask("decrease");
    EXPECT_EQ(open(), std::vector<std::string>{R"(["decrease",1.0])"});
}

TEST_F(DriverRequests, that_he_has_carried_out_himself_are_done) {
    ask("increase");
    // Tells how many requests were settled when the driver turned the aid himself. Aid, direction
    // and weather must all match, and a settled request is not counted a second time.
    const auto settled = [&](const char* aid, const char* direction, bool wet = false) {
        return settle_driver_requests(db, porsche, spa, wet, aid, direction).value();
    };
    EXPECT_EQ(settled("abs_level", "increase"), 0);
    EXPECT_EQ(settled("tc_level", "decrease"), 0);
    EXPECT_EQ(offered(), 1);
    EXPECT_EQ(settled("tc_level", "increase"), 1);
    EXPECT_EQ(settled("tc_level", "increase"), 0);
    // The evidence marks this request as one for the wet, so the same change made in the dry
    // leaves it open.
    ask("decrease", R"({"is_wet":1})");
    EXPECT_EQ(settled("tc_level", "decrease"), 0) << "he has turned it in the dry";
    EXPECT_EQ(settled("tc_level", "decrease", true), 1);
}

TEST_F(SetupStores, issues_of_older_rules_are_not_offered) {
    start({});
    for (const char* type : {"tc_can_lower", "understeer", "splitter_too_conservative"}) file(1, type);
    EXPECT_EQ(offered(), 2);
    // Makes the issues look like ones from an older rule set. The type is copied into the evidence
    // so that the result below shows which issue it came from.
    ASSERT_TRUE(db.run(
        "UPDATE setup_issues SET rules_version = 3, source = 'history', telemetry_evidence = issue_type"));
    EXPECT_EQ(offered(), 1);
    EXPECT_EQ(get_history_issue_evidence(db, porsche, spa, "", 2).value(),
              std::vector<std::string>{"understeer"});
}

TEST_F(SetupStores, each_game_has_its_history) {
    // Saved before the test has named a game, so the first game that asks can still read it. Once
    // `acc` has saved its own, `lmu` no longer sees it.
    ASSERT_TRUE(save_setup_history(db, history(1)));
    EXPECT_EQ(laps_in("lmu"), 1);
    db.session_game = "acc";
    ASSERT_TRUE(save_setup_history(db, history(2)));
    EXPECT_EQ(laps_in("lmu"), 0);
    // Goes to `lmu`, since `laps_in` has just set that game, and must leave the 2 laps of `acc`
    // alone.
    ASSERT_TRUE(save_setup_history(db, history(3)));
    EXPECT_EQ(laps_in("lmu"), 3);
    EXPECT_EQ(laps_in("acc"), 2);
    EXPECT_EQ(list_setup_history_conditions(db, porsche, spa, "lmu").value().at(0).confidence_level,
              "preliminary");
    EXPECT_EQ(list_setup_history_combos(db).value().at(0).game, "lmu");
}

TEST_F(SetupStores, history_comes_back_whole_and_pools_its_fuel) {
    auto practice = history(5), race = history(7);
    // Each wheel and band has its own value, so that two columns mixed up would show.
    practice.avg_brake_temp = {1, 2, 3, 4};
    practice.oversteer_by_band = {5, 6, 7};
    practice.avg_fuel_per_lap = 3;
    practice.fuel_consumption_samples = 10;
    practice.aid_rates_debounced = true;
    race.condition_key = "race_dry_dry";
    race.avg_fuel_per_lap = 2;
    race.fuel_consumption_samples = 30;
    practice.id = save_setup_history(db, practice).value();
    ASSERT_TRUE(save_setup_history(db, race));
    // The record was saved without a layout, yet a key that names one still finds it.
    const auto read = get_setup_history(db, {porsche, spa, "gp"}, "practice_dry_dry").value().value();
    // The car's name is taken from the record read and so left out of the comparison; every other
    // field has to come back as it was saved.
    practice.car = read.car;
    EXPECT_EQ(to_json(read), to_json(practice));
    // The first row is the practice record. The third band must be in the high column and the
    // third wheel in the rear left one.
    EXPECT_EQ(db.row<int>("SELECT oversteer_rate_high = 7 AND avg_brake_temp_rl = 3 FROM "
                          "setup_telemetry_history ORDER BY id"),
              1);
    EXPECT_EQ(get_setup_history_ending_in(db, {porsche, spa}, "_dry_dry").value().size(), 2);
    // Pooled over both records and weighted by samples: (3 * 10 + 2 * 30) / 40 = 2.25, where a
    // plain mean would give 2.5. Both are dry, but they answer for the wet too when it has nothing
    // of its own.
    EXPECT_EQ(get_historical_fuel(db, {porsche, spa}, "wet").value().value().litres_per_lap, 2.25F);
    // This record must not join the pool: there are still 40 samples below, not 70. On a lap twice
    // as long the fuel doubles, to 4.5 litres.
    race.track = "my backyard";
    ASSERT_TRUE(save_setup_history(db, race));
    const auto on_long_lap = get_historical_fuel_any_track(db, porsche, 2 * 7004, "dry").value().value();
    EXPECT_EQ(std::pair(on_long_lap.litres_per_lap, on_long_lap.samples), std::pair(2 * 2.25F, 40U));
}

TEST_F(SetupStores, a_snapshot_keeps_its_pace) {
    start({});
    // Mean and median differ on purpose: 306 / 3 = 102 against 101.
    for (const double time : {100, 101, 105}) drive({.time = time});
    SetupSnapshotRecord snapshot{.car = porsche.text, .track = spa.text, .session_id = "1", .weather = "dry"};
    ASSERT_TRUE(insert_setup_snapshot(db, snapshot));
    EXPECT_FALSE(get_setup_snapshots(db, porsche, spa).value().at(0).bump_fast);
    // With no pace given, it is worked out from the laps of the session.
    EXPECT_EQ(finalize_snapshot_pace(db, porsche, spa, "1", {}), 1);
    snapshot.ecu_map = 3;
    snapshot.is_ignored = true;
    snapshot.toe = Quad{1, -2, 3, 4};
    // Four zeros are a setting of their own and must come back as zeros, not as a missing value.
    snapshot.bump_fast = Quad{};
    snapshot.tire_pressures = {28, 27.5F, 26.1F, 26};
    // The same session again: the new values arrive, but the pace filled in above must survive, as
    // the 102 and 101 below show.
    ASSERT_TRUE(insert_setup_snapshot(db, snapshot));
    EXPECT_EQ(db.row<std::string>("SELECT toe || tire_pressures FROM setup_snapshots"),
              "[1,-2,3,4][28,27.5,26.1,26]");
    // A list with three numbers is read as no value at all, while spaces between the numbers do no
    // harm.
    ASSERT_TRUE(db.run("UPDATE setup_snapshots SET camber = '[1,2,3]', wheel_rate = ' [ 1, 2 ,3,4 ] '"));
    const auto read = get_setup_snapshots(db, porsche, spa).value().at(0);
    EXPECT_TRUE(read.ecu_map == 3 && read.is_ignored && read.toe == snapshot.toe && read.bump_fast == Quad{}
                && !read.camber);
    EXPECT_EQ(read.wheel_rate, (Quad{1, 2, 3, 4}));
    EXPECT_EQ(read.avg_lap_time, 102);
    EXPECT_EQ(read.median_lap_time, 101);

    ASSERT_TRUE(db.run("UPDATE setup_snapshots SET zero_quads_recorded = NULL"));
    EXPECT_FALSE(
        get_setup_snapshots(db, porsche, spa).value().at(0).bump_fast);  // zeros were the default then

    snapshot.session_id = "abc";
    ASSERT_TRUE(insert_setup_snapshot(db, snapshot));
    // This id belongs to no session with laps, so the pace has to be handed over and is stored as
    // given.
    EXPECT_EQ(finalize_snapshot_pace(db, porsche, spa, "abc", {90, 2}), 1);
    EXPECT_EQ(get_setup_snapshots(db, porsche, spa).value().at(0).avg_lap_time, 90);
}

TEST_F(SetupStores, two_games_cars_of_one_id_have_setups_of_their_own) {
    for (const char* game : {"acc", "ac"}) {
        const std::int64_t id = start({.game = game});
        // The snapshot has no game itself; it is tied to one through the id of its session.
        ASSERT_TRUE(insert_setup_snapshot(
            db,
            {.car = porsche.text, .track = spa.text, .session_id = std::to_string(id), .weather = "dry"}));
        drive({.session = id});
    }
    // Gives the number of snapshots the game sees and whether any of them has been driven.
    const auto known = [&](const char* game) {
        db.session_game = game;
        return std::pair(get_setup_snapshots(db, porsche, spa).value().size(),
                         has_driven_setups(db, porsche, spa).value());
    };
    EXPECT_EQ(known("acc"), std::pair(std::size_t{1}, true));
    EXPECT_EQ(known("lmu"), std::pair(std::size_t{0}, false));
    ASSERT_TRUE(db.run("UPDATE sessions SET game = NULL"));
    EXPECT_EQ(known("acc"), std::pair(std::size_t{2}, true)) << "sessions from before games were stored";
}

TEST_F(SetupStores, pressures_electronics_and_evidence) {
    const PressureKey key{"car", "spa", "dry"};
    ASSERT_TRUE(save_tire_pressure_reference(db, {.key = key}, 0));
    ASSERT_TRUE(set_reference_fuel_load(db, key, 60));
    // Saving the reference again replaces the pressures but must keep the fuel load set in
    // between.
    ASSERT_TRUE(save_tire_pressure_reference(db, {.key = key, .cold_pressure = {25, 25, 25, 25}}, 0));
    EXPECT_EQ(db.row<int>("SELECT fuel_load_l = 60 FROM tire_pressure_references"), 1);
    // Wheels count from 0 to 3, so 4 is refused; wheel 2 goes from 25 to 25.5 and the others stay.
    EXPECT_EQ(adjust_reference_cold_pressure(db, key, 4, 1), false);
    EXPECT_EQ(adjust_reference_cold_pressure(db, key, 2, 0.5F), true);
    EXPECT_EQ(get_tire_pressure_reference(db, key).value().value().cold_pressure,
              (std::array{25.F, 25.F, 25.5F, 25.F}));
    EXPECT_TRUE(insert_pressure_decision(db, {.key = key}));
    EXPECT_TRUE(insert_balance_evidence(db, {}));

    EXPECT_EQ(save_electronics_preference(db, {}, {.tc = 1, .abs = 1}), true);
    EXPECT_EQ(save_electronics_preference(db, {}, {.tc = 2, .abs = 12}), true);
    // A traction control level of 0 and an ABS level of 13 are out of range. Such a preference is
    // refused as a whole: the level stays 2 although the 3 beside the 13 would have been valid.
    EXPECT_EQ(save_electronics_preference(db, {}, {.tc = 0, .abs = 3}), false);
    EXPECT_EQ(save_electronics_preference(db, {}, {.tc = 3, .abs = 13}), false);
    EXPECT_EQ(get_electronics_preference(db, {}).value().value().tc, 2);
    ASSERT_TRUE(save_brake_bias_preference(db, {.weather = "dry"}, 57));
    // Replaces the bias saved before it. The wet has its own entry and so still has none.
    ASSERT_TRUE(save_brake_bias_preference(db, {.weather = "dry"}, 56.5F));
    EXPECT_EQ(get_brake_bias_preference(db, {.weather = "dry"}).value(), 56.5F);
    EXPECT_EQ(get_brake_bias_preference(db, {.weather = "wet"}).value(), std::nullopt);
}

TEST_F(SetupStores, fuel_of_the_laps_without_an_incident) {
    start({});
    for (const int number : {1, 2, 3}) drive({.number = number, .samples = 2});
    // Each lap starts with 3 litres less: 50, 47 and 44 at timestamp 0. The later sample of a lap
    // holds less, so the results show that the fuel at the start is taken.
    ASSERT_TRUE(samples.run("UPDATE telemetry_samples SET fuel = 53 - 3 * lap_id - timestamp"));
    ASSERT_TRUE(db.run("UPDATE laps SET track_temp = 36 WHERE lap_number = 3"));
    // Leaves lap 2 out of the result, so `laps[1]` is lap 3. Lap 2 still counts as driven: lap 3
    // is the third since the pits, and the first once lap 2 has visited them.
    ASSERT_TRUE(insert_mistake(db, {.session_id = 1, .lap_number = 2, .mistake_type = "Spin"}));
    const auto laps = get_session_lap_fuel(db, 1).value();
    ASSERT_EQ(laps.size(), 2);
    EXPECT_EQ(laps[0].fuel, 50);
    EXPECT_EQ(laps[1].fuel, 44);
    EXPECT_EQ(laps[1].laps_since_pits, 3);
    EXPECT_EQ(laps[0].track_temp, std::nullopt);
    EXPECT_EQ(laps[1].track_temp, 36);
    ASSERT_TRUE(db.run("UPDATE laps SET visited_pit_lane = 1 WHERE lap_number = 2"));
    EXPECT_EQ(get_session_lap_fuel(db, 1).value().at(1).laps_since_pits, 1);

    // Without the samples the laps are still listed, just with no fuel, and the failure is logged
    // once rather than once a lap.
    ASSERT_TRUE(db.run("DETACH samples"));
    const LogCapture logged;
    EXPECT_FALSE(get_session_lap_fuel(db, 1).value().at(1).fuel);
    EXPECT_EQ(logged.count("CVX-5985"), 1);
}

}
