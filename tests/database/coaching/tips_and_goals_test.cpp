/*
 * Checks what the database keeps for the coach from one session to the next: spoken tips with
 * their statistics and trends, lap time goals, steering baselines and brake drill scores. Tests
 * start sessions, drive laps and store tips through the fixture, then compare what the queries
 * return. Session ids count up from 1 in a fresh database, and the fixture's clock stands still
 * until a test moves it, so the order of calls decides which session or goal is newer.
 */
#include "base/record/json.h"
#include "database/coaching/brake_attempts.h"
#include "database/coaching/goals.h"
#include "database/coaching/steering_baselines.h"
#include "database/coaching/tip_trends.h"
#include "database/coaching/track_car_profile.h"
#include "database/driving/car_models.h"
#include "database/driving/driver.h"
#include "database/driving/personal_bests.h"

using namespace database;
using namespace std::chrono_literals;

namespace {

// Handed to the queries to turn a category into a level. Only "unknown" gives 4, which shows under
// what name a tip without a category is looked up.
int level(std::string_view category) { return category == "unknown" ? 4 : 2; }

struct Remembered : DrivingTest {
    const TrackName spa{"spa"};
    const CarName porsche{"Porsche 911 GT3 R"};
    // Stores the same tip several times, and nothing for a count of zero. A failed ASSERT leaves
    // only this helper, not the test that called it.
    void say(const CoachingTipRow& tip, int times = 1) {
        while (times-- > 0) ASSERT_TRUE(insert_coaching_tip(db, tip));
    }
};

TEST_F(Remembered, refused_tips_are_neither_listed_nor_counted) {
    start({});
    say({.session_id = 1, .category = "brake:T1", .corner_label = "T1", .status = "played"});
    say({.session_id = 1, .category = "brake:T7", .corner_label = "T7", .status = "played"});
    say({.session_id = 1, .category = "brake:T7", .corner_label = "T7", .status = "skipped"});
    // Has neither category nor status, so it counts as queued and is missing from by_category.
    say({.session_id = 1, .corner_label = ""});
    say({.session_id = 1, .category = "fuel", .corner_label = "T9", .status = "rejected"});
    // Five rows are stored and the rejected one is left out, which makes 4. Categories are joined
    // up to the colon: brake:T1 and brake:T7 become "brake" with 3 tips, 2 of them played.
    EXPECT_EQ(
        to_json(get_coaching_tip_stats(db, 1).value()),
        R"({"total_tips":4,"played_count":2,"skipped_count":1,"queued_count":1,"by_category":[["brake",3,2]]})");
    const auto tips = get_session_coaching_tips(db, 1, level).value();
    ASSERT_EQ(tips.size(), 4);
    EXPECT_EQ(tips.front().coaching_level, 2);
    EXPECT_EQ(tips.back().coaching_level, 4);
    EXPECT_EQ(get_coaching_tips_for_track_car(db, spa, porsche, "acc", level)->size(), 4);
    EXPECT_EQ(get_coaching_tips_for_track_car(db, spa, porsche, "lmu", level)->size(), 0);
    // Without the flag the 2 matches the played tips, with it the 3 matches played and skipped
    // together. A negative limit must give nothing, although SQLite itself takes LIMIT -1 as no
    // limit.
    EXPECT_EQ(get_all_coaching_tips(db, 10, false, level)->size(), 2);
    EXPECT_EQ(get_all_coaching_tips(db, 10, true, level)->size(), 3);
    EXPECT_EQ(get_all_coaching_tips(db, -1, true, level)->size(), 0);
    EXPECT_EQ(to_json(get_tracks_with_tips(db).value()), R"([["spa","Porsche 911 GT3 R","acc"]])");
    // T7 wins with 2 tips against 1 for T1. Here the category keeps its corner, unlike in the
    // statistics.
    EXPECT_EQ(to_json(get_top_problem_corners(db, spa, porsche, 1, {}).value()),
              R"([{"corner_id":"T7","tip_count":2,"top_category":"brake:T7"}])");
}

TEST_F(Remembered, a_session_for_which_the_clock_was_behind_hides_no_older_tips) {
    say({.session_id = start({})});
    // Session 2 now begins a day before session 1, though its id is higher. The tip of session 1
    // must still be found under its own session.
    clock.advance(-24h);
    start({});
    EXPECT_EQ(get_session_coaching_tips(db, 1, level)->size(), 1);
}

TEST_F(Remembered, a_corner_of_which_nobody_speaks_any_more_is_none_of_the_hardest) {
    // Twenty tips outweigh anything said later, so T1 can only lose its place by leaving the
    // window of sessions.
    say({.session_id = start({}), .corner_label = "T1"}, 20);
    for (int session = 0; session < 10; ++session) {
        // In the last round nine sessions with T7 are newer than the one with T1, which is then
        // the tenth and still counts. If the silent sessions took places too, T1 would be gone by
        // the sixth round.
        EXPECT_EQ(get_top_problem_corners(db, spa, porsche, 5, {})->at(0).corner_id, "T1");
        say({.session_id = start({}), .corner_label = "T7"});
        start({});  // a race, in which the coach spoke of no corner
    }
    EXPECT_EQ(to_json(get_top_problem_corners(db, spa, porsche, 5, {}).value()),
              R"([{"corner_id":"T7","tip_count":10,"top_category":null}])");
}

TEST_F(Remembered, fewer_tips_a_lap_are_an_improvement) {
    // The numbers of tips are those the trend should count: tips - 1 stored plainly plus one
    // refused for rate_limit_speech. The one refused for cooldown is not counted, so the total is
    // 6 + 4 + 2 = 12.
    for (const int tips : {6, 4, 2}) {
        const auto session = start({});
        // Only two laps are stored, but the highest number is 10, and that is what the trend
        // reports as laps driven.
        for (const int number : {1, 10}) drive({.session = session, .number = number});
        say({.session_id = session, .category = "brake_analysis"}, tips - 1);
        say({.session_id = session,
             .category = "brake_analysis",
             .status = "rejected",
             .skip_reason = "rate_limit_speech"});
        say({.session_id = session,
             .category = "brake_analysis",
             .status = "rejected",
             .skip_reason = "cooldown"});
    }
    say({.session_id = 1, .category = "loop_feedback:L3", .evidence = "a cause=loop.action.lift_gently b"});
    EXPECT_FALSE(get_session_coaching_tips(db, 1, level)->back().reason);
    // The car is spelled differently on purpose: case, underscores and hyphens must not matter
    // when it is looked up.
    const auto trends =
        get_coaching_tip_trends_aggregate_for_car(db, {"PORSCHE_911-GT3 R"}, 30, level).value();
    ASSERT_EQ(trends.size(), 2);
    EXPECT_EQ(trends[0].total_tips, 12);
    EXPECT_EQ(trends[0].trend, TrendDirection::improving);
    // Sessions are listed newest first, so index 0 holds the 2 tips and index 2 the 6.
    EXPECT_EQ(trends[0].per_session.at(0).total_tips, 2);
    EXPECT_EQ(trends[0].per_session.at(2).total_tips, 6);
    EXPECT_EQ(trends[0].per_session.at(2).laps, 10);
    // The cause is cut out of the evidence, from behind "cause=" to the next space.
    EXPECT_EQ(trends[1].loop_cause, "loop.action.lift_gently");
    // The loop tip was given in session 1 alone, yet its trend lists all three sessions.
    EXPECT_EQ(trends[1].per_session.size(), 3);
    // Two sessions are too few for a direction: it stays stable although the tips fell from 4 to
    // 2.
    EXPECT_EQ(get_coaching_tip_trends(db, spa, porsche, 2, "acc", level)->at(0).trend,
              TrendDirection::stable);
    EXPECT_TRUE(get_coaching_tip_trends_aggregate(db, -1, level)->empty());
}

TEST_F(Remembered, what_is_said_in_practices_is_told_without_the_races_between) {
    // Pairs of session type and number of tips, oldest first. The four sessions of type 0 have 5
    // tips each, so taken alone they show no change. The 1, 2 and 1 between them make the whole
    // row look like an improvement.
    for (const auto& [type, tips] : std::initializer_list<std::pair<std::uint8_t, int>>{
             {0, 5}, {0, 5}, {0, 5}, {4, 1}, {10, 2}, {10, 1}, {0, 5}})
        say({.session_id = start({.type = type}), .category = "loop_action:L1:Rivage"}, tips);
    // Asks the three trend queries the same question, so that the practice filter has to work
    // alike in each. An empty answer fails at the call to at(0).
    const auto all_three = [&](bool only_practices) {
        return std::array{
            get_coaching_tip_trends(db, spa, porsche, 30, "acc", level, {}, only_practices).value().at(0),
            get_coaching_tip_trends_aggregate(db, 30, level, false, only_practices).value().at(0),
            get_coaching_tip_trends_aggregate_for_car(db, porsche, 30, level, false, only_practices)
                .value()
                .at(0)};
    };
    for (const CategoryTrend& trend : all_three(false)) EXPECT_EQ(trend.trend, TrendDirection::improving);
    for (const CategoryTrend& trend : all_three(true)) {
        EXPECT_EQ(trend.trend, TrendDirection::stable);
        EXPECT_EQ(trend.per_session.size(), 4);
    }
}

TEST_F(Remembered, what_was_said_of_a_car_stays_with_it_under_another_entry) {
    const std::string entries[] = {"Team WRT 2025 #31:LMGT3", "Team WRT 2025 #46:LMGT3"};
    for (const std::string& entry : entries) {
        // Ties both entries to one model. Without this the query by the second entry would have no
        // reason to find the tip given under the first.
        ASSERT_TRUE(remember_car_model(db, {entry}, "BMW M4 LMGT3"));
        say({.session_id = start({.car = entry}), .category = "brake_analysis"});
    }
    const auto trends = get_coaching_tip_trends_aggregate_for_car(db, {entries[1]}, 30, level).value();
    ASSERT_EQ(trends.size(), 1);
    EXPECT_EQ(trends[0].total_tips, 2);
    EXPECT_EQ(get_track_car_profile(db, spa, {entries[1]}, {})->total_tips, 2);
}

TEST_F(Remembered, a_fifth_corner_is_another_one_on_each_track) {
    for (const std::string track : {"monza", "spa"}) {
        const std::int64_t session = start({.track = track});
        // Two corners known only by number and one with a name. A number means a different corner
        // on each track, so the numbered ones are joined without it: 2 corners on 2 tracks make 4
        // tips. Pouhon keeps its name.
        for (const char* corner : {"Kurve 5", "Turn 16", "Pouhon"})
            say({.session_id = session,
                 .category = fmt::format("loop_action:L1:{}", corner),
                 .evidence = "a cause=loop.action.brake_later b"});
    }
    const auto of_car = get_coaching_tip_trends_aggregate_for_car(db, porsche, 30, level, true).value();
    for (const auto& trends : {get_coaching_tip_trends_aggregate(db, 30, level, true).value(), of_car}) {
        ASSERT_EQ(trends.size(), 2);
        EXPECT_EQ(std::tuple(trends[0].category, trends[0].total_tips), std::tuple("loop_action:L1", 4));
        EXPECT_EQ(trends[1].category, "loop_action:L1:Pouhon");
    }
    // On a single track the numbers are unambiguous, so all three corners stay apart.
    EXPECT_EQ(get_coaching_tip_trends(db, spa, porsche, 30, "acc", level)->size(), 3);
}

TEST_F(Remembered, a_corner_is_one_topic_in_every_language) {
    // The same two corners in three languages, once each. The last name also carries a number in
    // front, which must give way to the name, and the trends come back under the English wording.
    for (const auto& [numbered, named] : {std::pair("Turn 9", "Fagnes Right 1"),
                                          {"Kurve 9", "Fagnes rechts 1"},
                                          {"टर्न 9", "टर्न 12, Fagnes राइट 1"}}) {
        const std::int64_t session = start({});
        for (const char* corner : {numbered, named})
            say({.session_id = session, .category = fmt::format("loop_action:L1:{}", corner)});
    }
    const auto trends = get_coaching_tip_trends(db, spa, porsche, 30, "acc", level).value();
    ASSERT_EQ(trends.size(), 2);
    EXPECT_EQ(std::tuple(trends[0].category, trends[0].total_tips),
              std::tuple("loop_action:L1:Fagnes Right 1", 3));
    EXPECT_EQ(std::tuple(trends[1].category, trends[1].total_tips), std::tuple("loop_action:L1:Turn 9", 3));
}

TEST_F(Remembered, a_goal_knows_where_the_driver_started) {
    ASSERT_TRUE(set_user_goal(db, {"Nürburgring"}, porsche, 107.5));
    EXPECT_EQ(get_user_goals(db, {}, {})->at(0).start_pb, 0);
    // Deleted under a spelling without the umlaut. Were it still there, the later query over all
    // tracks would find two goals instead of one.
    ASSERT_TRUE(delete_user_goal(db, {"Nurburgring"}, porsche));
    start({});
    drive({.time = 101});
    // Faster than the others but invalid, so it is not where the driver started.
    drive({.time = 90, .valid = false});
    ASSERT_TRUE(set_user_goal(db, spa, porsche, 98));
    // Puts the next lap after the goal was set. It may improve the current best to 99, while the
    // start stays at 101.
    clock.advance(1s);
    ASSERT_TRUE(update_personal_best(db, {spa, porsche, drive({.time = 99}), 99}));
    const auto goals = get_user_goals(db, {}, porsche).value();
    ASSERT_EQ(goals.size(), 1);
    EXPECT_EQ(goals[0].start_pb, 101);
    EXPECT_EQ(goals[0].current_pb, 99);

    // The goal names no game and is found for either one, but its start is taken from laps in the
    // game that is asked for.
    const auto started_at = [&](const char* layout, const char* game) {
        return get_user_goals(db, spa, porsche, layout, game)->at(0).start_pb;
    };
    EXPECT_EQ(started_at("", "acc"), 101);
    EXPECT_EQ(started_at("", "lmu"), 0) << "driven in another game";
    ASSERT_TRUE(set_user_goal(db, spa, porsche, 58, "National"));
    EXPECT_EQ(started_at("National", "acc"), 0) << "driven on another layout";
}

TEST_F(Remembered, each_layout_has_a_goal_of_its_own) {
    // GP is set twice: the second time replaces the first, 117 instead of 118, and leaves National
    // alone.
    for (const auto& [layout, time] : {std::pair("GP", 118.0), {"National", 58.0}, {"GP", 117.0}})
        ASSERT_TRUE(set_user_goal(db, spa, porsche, time, layout));
    const auto goal = [&](const char* layout) {
        return get_user_goals(db, spa, porsche, layout)->at(0).target_lap_time;
    };
    EXPECT_EQ(std::pair(goal("GP"), goal("National")), std::pair(117.0, 58.0));
    ASSERT_TRUE(delete_user_goal(db, spa, porsche, "GP"));
    EXPECT_EQ(get_user_goals(db, {}, {})->size(), 1);
    EXPECT_EQ(goal("National"), 58);
}

TEST_F(Remembered, each_game_has_a_goal_of_its_own_beside_those_that_name_none) {
    // Gives 0 when the game finds no goal.
    const auto goal = [&](const char* game) {
        const auto goals = get_user_goals(db, spa, porsche, "", game).value();
        return goals.empty() ? 0 : goals[0].target_lap_time;
    };
    // Names no game, so it holds for both until one of them gets its own.
    ASSERT_TRUE(set_user_goal(db, spa, porsche, 138));
    EXPECT_EQ(std::pair(goal("acc"), goal("lmu")), std::pair(138.0, 138.0));
    clock.advance(1h);
    ASSERT_TRUE(set_user_goal(db, spa, porsche, 137, "", "acc"));
    EXPECT_EQ(std::pair(goal("acc"), goal("lmu")), std::pair(137.0, 138.0));
    // There is no goal for lmu itself, so this removes the nameless one that lmu was using. The
    // goal of acc stays.
    ASSERT_TRUE(delete_user_goal(db, spa, porsche, "", "lmu"));
    EXPECT_EQ(std::pair(goal("acc"), goal("lmu")), std::pair(137.0, 0.0));
}

TEST_F(Remembered, a_steering_baseline_ages) {
    ASSERT_TRUE(save_steering_baseline(db, spa, porsche, {0.123F, 30}));
    clock.advance(8 * 24h);
    EXPECT_FALSE(load_steering_baseline(db, spa, porsche, 7).value());
    // An age limit of 0 days means no limit, so the same row that was too old at 8 days against 7
    // is found again.
    EXPECT_EQ(load_steering_baseline(db, spa, porsche, 0).value().value().median_correction_rate, 0.123F);
}

TEST_F(Remembered, the_best_score_of_a_drill) {
    // The lower score comes last, so the best must be the highest and not the latest. Both
    // attempts are counted.
    for (const double score : {80.0, 71.5})
        ASSERT_TRUE(
            save_brake_attempt(db, {.exercise_type = "hold", .difficulty = "beginner", .score = score}));
    EXPECT_EQ(get_brake_best_scores(db)->at(0).best_score, 80);
    EXPECT_EQ(get_brake_best_scores(db)->at(0).attempt_count, 2);
}

}
