/*
 * Passes through corners are written into a test store and read back, to pin down which of them
 * the queries count and how stored corner numbers follow a changed list of sections. The fixture
 * lays down session 1 with lap 1, and the tests hang further laps and sessions on these ids. Where
 * speed, time or gear matters, a test writes its passes by hand; elsewhere a shared helper drives
 * a list of named corners. The same kind of list goes to the reconciling step, which renumbers
 * rows that are already stored.
 */
#include "database/corners/corner_performance.h"

#include "database/corners/section_versions.h"
#include "database/setups/snapshots.h"
#include "database/store.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace database;
using testing::ElementsAre;

namespace {

// Numbers follow the position in the list and start at 1, because size() is read before the push:
// {"a", "b"} gives 1 a and 2 b. Inserting a name therefore shifts the number of each corner behind
// it.
std::vector<names::CornerDefinition> named(std::initializer_list<const char*> names) {
    std::vector<names::CornerDefinition> corners;
    for (const char* name : names)
        corners.push_back(
            {.corner_number = static_cast<std::uint8_t>(corners.size() + 1), .corner_name = name});
    return corners;
}

class CornerPerformanceTest : public StoreTest {
protected:
    void SetUp() override {
        StoreTest::SetUp();
        db.session_game = "acc";
        // The ids are fixed because drive() writes its passes for lap 1, and a pass of a lap that
        // does not exist is not stored.
        ASSERT_TRUE(
            db.run("INSERT INTO sessions (session_id, track_name, car_name, started_at, game) "
                   "VALUES (1, 'spa', 'a', 1, 'acc')"));
        ASSERT_TRUE(db.run("INSERT INTO laps (lap_id, session_id, lap_number) VALUES (1, 1, 1)"));
    }

    // A lap through all corners of the section data of that day.
    void drive(const std::vector<names::CornerDefinition>& corners) {
        // Moving the clock first makes these passes newer than anything stamped with db.now()
        // before the call, which the test of learned corners needs.
        clock.advance(std::chrono::minutes(2));
        // The long track name is deliberate input: the queries ask for "spa" and must still find
        // these rows. A failed ASSERT leaves only this helper, not the test that called it.
        for (const names::CornerDefinition& corner : corners)
            ASSERT_TRUE(insert_corner_performance(db,
                                                  {.track_name = "Spa-Francorchamps",
                                                   .car_name = "a",
                                                   .corner_number = corner.corner_number,
                                                   .corner_name = corner.corner_name,
                                                   .lap_id = 1,
                                                   .apex_speed = 80,
                                                   .gear_at_apex = 2,
                                                   .created_at = db.now()},
                                                  {.section_count = static_cast<std::uint8_t>(corners.size()),
                                                   .section_hash = compute_section_hash(corners)}));
    }
    // Gives the number of passes whose corner number was changed, 0 if the history was left alone.
    std::int64_t reconcile(const std::vector<names::CornerDefinition>& corners) {
        return reconcile_corner_names(db, {.track = {"spa"}, .game = "acc", .corners = corners}).value();
    }
    // Glues number and name together, so "3b" is the pass of b, now at corner 3. Ordering by id
    // keeps the order of driving, whatever number a row has received since.
    std::vector<std::string> stored() {
        return db.rows<std::string>("SELECT corner_number || corner_name FROM corner_performance ORDER BY id")
            .value();
    }
};

TEST_F(CornerPerformanceTest, a_lap_through_the_pits_costs_no_time_in_its_corners) {
    drive(named({"La Source"}));
    // Reads both queries again on each call, so that the same pass can be counted before and after
    // the lap is marked as one through the pits.
    const auto shown = [&] {
        return std::pair(get_session_corner_performance(db, 1).value().size(),
                         get_corner_speed_summary(db, {"spa"}, {"a"}, "acc").value().size());
    };
    EXPECT_EQ(shown(), std::pair(std::size_t{1}, std::size_t{1}));
    ASSERT_TRUE(db.run("UPDATE laps SET visited_pit_lane = 1"));
    EXPECT_EQ(shown(), std::pair(std::size_t{0}, std::size_t{0}));
}

TEST_F(CornerPerformanceTest, neither_rain_nor_a_cut_makes_a_corner_hard) {
    ASSERT_TRUE(db.run("UPDATE laps SET is_wet = 1"));
    drive(named({"La Source"}));
    const auto apex = [&] {
        return get_corner_speed_summary(db, {"spa"}, {"a"}, "acc")->at(0).avg_apex_speed;
    };
    // With nothing but a wet lap on record, its pass is used rather than giving no figure.
    EXPECT_EQ(apex(), 80) << "all that he knows is rain";
    // Lap 2 is dry, valid and coached, lap 3 is invalid and lap 4 is excluded from coaching.
    ASSERT_TRUE(
        db.run("INSERT INTO laps (lap_id, session_id, lap_number, is_valid, excluded_from_coaching) "
               "VALUES (2, 1, 2, 1, 0), (3, 1, 3, 0, 0), (4, 1, 4, 1, 1)"));
    for (const std::int64_t lap : {2, 3, 4})
        ASSERT_TRUE(insert_corner_performance(db,
                                              {.track_name = "spa",
                                               .car_name = "a",
                                               .corner_number = 1,
                                               .lap_id = lap,
                                               .apex_speed = lap == 2 ? 90.F : 30.F},
                                              {}));
    // Only lap 2 counts now, and the wet pass has lost its place as well. Averaging all four would
    // give (80 + 90 + 30 + 30) / 4 = 57.5.
    EXPECT_EQ(apex(), 90);
}

TEST_F(CornerPerformanceTest, a_corner_that_was_mastered_months_ago_is_no_longer_hard) {
    // Twelve sessions of one lap each, with the id also serving as start time. The two oldest, 2
    // and 3, are slow at 50 km/h and the ten after them reach 70.
    for (std::int64_t id = 2; id <= 13; ++id) {
        ASSERT_TRUE(
            db.run("INSERT INTO sessions (session_id, track_name, car_name, started_at, game) "
                   "VALUES (?1, 'spa', 'a', ?1, 'acc')",
                   id));
        ASSERT_TRUE(db.run("INSERT INTO laps (lap_id, session_id, lap_number) VALUES (?1, ?1, 1)", id));
        ASSERT_TRUE(insert_corner_performance(db,
                                              {.track_name = "spa",
                                               .car_name = "a",
                                               .corner_number = 1,
                                               .lap_id = id,
                                               .apex_speed = id <= 3 ? 50.F : 70.F},
                                              {}));
    }
    // Exactly 70 means that the two oldest sessions have dropped out; with them the average would
    // be 800 / 12, about 66.7.
    EXPECT_EQ(get_corner_speed_summary(db, {"spa"}, {"a"}, "acc")->at(0).avg_apex_speed, 70);
}

TEST_F(CornerPerformanceTest, only_driven_corners_are_recorded) {
    CornerPerformance corner{.track_name = "spa", .car_name = "a", .corner_number = 1, .apex_speed = 5};
    // The arrow opens the result of the call and has_value() asks the optional inside it. A
    // rejected pass is thus an empty answer and not a database error. 5 km/h is the lowest speed
    // tried here that is accepted.
    EXPECT_TRUE(insert_corner_performance(db, corner, {})->has_value());
    const LogCapture logged;
    // NAN needs its own case because each ordering comparison with it is false, so a bare "less
    // than 5" would let it through.
    for (const float speed : {4.99F, NAN}) {
        corner.apex_speed = speed;
        EXPECT_FALSE(insert_corner_performance(db, corner, {})->has_value());
    }
    EXPECT_TRUE(logged.has("[CORNER] Rejecting corner 1 record: apex 4.99 km/h is not a driven corner"));
    corner.apex_speed = 80;
    corner.lap_id = 99;  // of a session that was deleted while the driver was in the corner
    EXPECT_FALSE(insert_corner_performance(db, corner, {})->has_value());
}

TEST_F(CornerPerformanceTest, history_from_before_the_corners_were_learned_does_not_count) {
    drive(named({"a", "b"}));
    EXPECT_EQ(get_session_corner_performance(db, 1)->size(), 2);
    // Two passes are stored, but the last argument caps the answer at one.
    EXPECT_EQ(get_corner_technique_history(db, {"spa"}, {}, {"a"}, 0, 1)->size(), 1);
    // The passes carry the current time of the clock, so a start one tick later leaves out both,
    // although the limit of 9 has room for them.
    EXPECT_TRUE(get_corner_technique_history(db, {"spa"}, {}, {"a"}, db.now() + 1, 9)->empty());
    // The snapshot ties a setup to session 1. While the only one is ignored, the technique history
    // of that session is empty; a second one that is not ignored brings it back.
    SetupSnapshotRecord file{.car = "a", .track = "spa", .session_id = "1", .setup_hash = "practice_dry"};
    file.is_ignored = true;
    ASSERT_TRUE(insert_setup_snapshot(db, file));
    EXPECT_TRUE(get_corner_technique_history(db, {"spa"}, {}, {"a"}, 0, 1)->empty()) << "on another setup";
    file.setup_hash = "practice_wet";
    file.is_ignored = false;
    ASSERT_TRUE(insert_setup_snapshot(db, file));
    EXPECT_EQ(get_corner_technique_history(db, {"spa"}, {}, {"a"}, 0, 1)->size(), 1);
    const auto summary = get_corner_speed_summary(db, {"spa"}, {"a"}, "acc").value();
    ASSERT_EQ(summary.size(), 2);
    EXPECT_EQ(summary[0].best_apex_speed, 80);
    EXPECT_TRUE(get_corner_speed_summary(db, {"spa"}, {"a"}, "lmu")->empty());

    // The lap has no layout, so corners learned for the layout "short" leave its history alone.
    ASSERT_TRUE(
        db.run("INSERT INTO learned_corner_epochs (track_name, layout, first_learned_at) "
               "VALUES ('spa', 'short', ?1)",
               db.now()));
    EXPECT_EQ(get_session_corner_performance(db, 1)->size(), 2) << "another layout";
    // This entry has no layout and so matches the lap. Both passes were stored no later than its
    // time, and they vanish from the session and from the speed summary.
    ASSERT_TRUE(db.run("INSERT INTO learned_corner_epochs (track_name, first_learned_at) VALUES ('spa', ?1)",
                       db.now()));
    EXPECT_TRUE(get_session_corner_performance(db, 1)->empty());
    EXPECT_TRUE(get_corner_speed_summary(db, {"spa"}, {"a"}, {})->empty());
    EXPECT_EQ(get_apex_gear_samples(db, {"a"}, 10)->size(), 2) << "a gear is a gear at any corner";
    // Two minutes after the corners were learned a new pass counts again, while the two old ones
    // stay hidden: 1 and not 3.
    drive(named({"a"}));
    EXPECT_EQ(get_session_corner_performance(db, 1)->size(), 1);
}

TEST_F(CornerPerformanceTest, a_session_s_car_is_the_same_under_every_race_number) {
    // Lap 2 names its own car, which differs from the car "a" of its session.
    ASSERT_TRUE(db.run("INSERT INTO laps (lap_id, session_id, lap_number, car_name) VALUES (2, 1, 2, 'b')"));
    // The first element spells out std::pair to fix the type of the list; the bare braces after it
    // are converted to that type.
    for (const auto& [car, lap] : {std::pair("a #17", 1), {"a #18", 1}, {"a", 1}, {"b #17", 2}})
        ASSERT_TRUE(insert_corner_performance(db,
                                              {.track_name = "spa",
                                               .car_name = car,
                                               .corner_number = 1,
                                               .lap_id = lap,
                                               .entry_speed = 150,
                                               .apex_speed = 80,
                                               .exit_speed = 120,
                                               .time_in_corner = 5},
                                              {}));
    // The three spellings of car a add up to 3 samples, and the pass of b stays out. A comparison
    // needs more than one pass, which a has and b has not.
    EXPECT_EQ(get_corner_speed_summary(db, {"spa"}, {"a"}, "acc")->at(0).sample_count, 3);
    EXPECT_TRUE(get_corner_comparison(db, {{"spa"}, {}, {"a"}, 1}, 10)->has_value());
    EXPECT_FALSE(get_corner_comparison(db, {{"spa"}, {}, {"b"}, 1}, 10)->has_value()) << "one pass only";
}

TEST_F(CornerPerformanceTest, a_pass_on_another_layout_is_one_through_another_corner) {
    ASSERT_TRUE(db.run("UPDATE laps SET track_layout = 'gp' WHERE lap_id = 1"));
    ASSERT_TRUE(
        db.run("INSERT INTO laps (lap_id, session_id, lap_number, track_layout) VALUES (2, 1, 2, 'short')"));
    const auto pass = [&](std::int64_t lap, std::uint8_t gear, float seconds) {
        ASSERT_TRUE(insert_corner_performance(db,
                                              {.track_name = "spa",
                                               .car_name = "a",
                                               .corner_number = 5,
                                               .lap_id = lap,
                                               .entry_speed = 150,
                                               .apex_speed = 80,
                                               .exit_speed = 120,
                                               .gear_at_apex = gear,
                                               .time_in_corner = seconds},
                                              {}));
    };
    // On "gp" the last pass is also the quickest, 5 s. The four on "short" are quicker and more
    // numerous, so they would win both the best time and the gear if layouts were mixed.
    for (const float seconds : {6.F, 5.5F, 5.F}) pass(1, 3, seconds);
    for (int i = 0; i < 4; ++i) pass(2, 5, 2);
    const DrivenCorner corner{{"spa"}, "gp", {"a"}, 5};
    const auto found = get_corner_comparison(db, corner, 20).value().value();
    EXPECT_EQ(found.best.time_in_corner, 5);
    // The loss is that of the latest pass on this layout against the best one: 5 - 5 = 0.
    EXPECT_EQ(found.time_lost, 0);
    EXPECT_EQ(get_preferred_apex_gear(db, corner).value(), 3);
}

TEST_F(CornerPerformanceTest, a_pass_in_the_rain_is_held_against_others_in_the_rain) {
    ASSERT_TRUE(db.run("UPDATE laps SET is_wet = 0 WHERE lap_id = 1"));
    ASSERT_TRUE(db.run("INSERT INTO laps (lap_id, session_id, lap_number, is_wet) VALUES (2, 1, 2, 1)"));
    ASSERT_TRUE(db.run("INSERT INTO laps (lap_id, session_id, lap_number) VALUES (3, 1, 3)"));  // he is on it
    const auto pass = [&](std::int64_t lap, float seconds) {
        ASSERT_TRUE(insert_corner_performance(db,
                                              {.track_name = "spa",
                                               .car_name = "a",
                                               .corner_number = 1,
                                               .lap_id = lap,
                                               .entry_speed = 150,
                                               .apex_speed = 80,
                                               .exit_speed = 120,
                                               .time_in_corner = seconds},
                                              {}));
    };
    pass(1, 5);
    pass(2, 6);
    pass(3, 6.5F);
    const DrivenCorner corner{{"spa"}, {}, {"a"}, 1};
    // The latest pass, 6.5 s on lap 3, is held against the best of the chosen weather. Wet gives
    // 6.5 - 6 = 0.5 and dry 6.5 - 5 = 1.5.
    const auto lost = [&](std::optional<bool> wet) {
        return get_corner_comparison(db, corner, 20, wet).value().value().time_lost;
    };
    EXPECT_EQ(lost(true), 0.5F);
    EXPECT_EQ(lost(false), 1.5F);
    // Without a known weather the quickest pass of all, 5 s, is the measure.
    EXPECT_EQ(lost({}), 1.5F);
}

TEST(SectionHash, tells_versions_apart) {
    auto corners = named({"a", "b"});
    const auto hash = compute_section_hash(corners).value();
    EXPECT_EQ(hash.size(), 16);
    EXPECT_EQ(hash.find_first_not_of("0123456789abcdef"), std::string::npos);
    // Whole entries change places, each keeping its own number, so the set of corners is the same
    // and only the order differs.
    std::swap(corners[0], corners[1]);
    EXPECT_EQ(compute_section_hash(corners), hash) << "the same corners in another order";
    corners[0].corner_name = "c";
    EXPECT_NE(compute_section_hash(corners), hash);
    // An empty list has no version at all, which is kept apart from a hash of nothing.
    EXPECT_EQ(compute_section_hash({}), std::nullopt);
}

TEST_F(CornerPerformanceTest, history_follows_a_section_that_was_inserted_or_deleted) {
    const auto first = named({"a", "b", "c"});
    // No pass is stored yet, so there is nothing to move.
    EXPECT_EQ(reconcile(first), 0);
    drive(first);
    // b goes from 2 to 3 and c from 3 to 4, which makes two changed rows; a stays and "new" has no
    // passes.
    EXPECT_EQ(reconcile(named({"a", "new", "b", "c"})), 2);
    EXPECT_THAT(stored(), ElementsAre("1a", "3b", "4c"));
    // b returns to 2. c is no longer in the list, so its pass keeps its name but gets number 0,
    // and the session query then leaves it out.
    EXPECT_EQ(reconcile(named({"a", "b"})), 2) << "one moves back, one is parked";
    EXPECT_THAT(stored(), ElementsAre("1a", "2b", "0c"));
    EXPECT_EQ(get_session_corner_performance(db, 1)->size(), 2);
}

TEST_F(CornerPerformanceTest, history_stays_where_names_cannot_be_trusted) {
    const auto first = named({"a", "b", "c", "d", "e"});
    reconcile(first);
    drive(first);
    const auto before = stored();
    const LogCapture logged;
    // Each refusal below returns 0, so the log is what tells which rule stopped the move. Here
    // only a and b survive of five stored names.
    EXPECT_EQ(reconcile(named({"a", "b", "x", "y", "z", "w"})), 0);
    EXPECT_TRUE(logged.has("shares only 2/5 stored names"));
    // The five names are all still there, but a and b have traded numbers, which does not pass for
    // an insertion or a deletion.
    EXPECT_EQ(reconcile(named({"b", "a", "c", "d", "e"})), 0);
    EXPECT_TRUE(logged.has("2 stored names sit at a different corner number"));
    EXPECT_EQ(reconcile(named({"b", "a", "c", "d", "e", "f"})), 0) << "after a rename in place";
    EXPECT_TRUE(logged.has("a section was renamed in place"));
    ASSERT_TRUE(db.run("DELETE FROM section_name_history"));
    // A plain insertion at the front, of the kind that moves rows in the test above. It is refused
    // only because the recorded names were deleted first.
    EXPECT_EQ(reconcile(named({"n", "a", "b", "c", "d", "e"})), 0);
    EXPECT_TRUE(logged.has("which was never recorded"));
    EXPECT_EQ(stored(), before);
}

}
