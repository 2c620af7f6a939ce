/*
 * Checks which losses of earlier sessions the coach takes into the next one. The tests build
 * sessions out of losses, laps and learned corners, and read the result with briefing, which gives
 * the rows that a new session would start with. Nearly everything hangs on the order in time, so
 * the helpers move the clock: a loss is stamped with the moment it is written, and what is learned
 * or driven afterwards can make it void. The last test reads the history of the outcomes instead.
 */
#include "database/coaching/focus_outcomes.h"

#include "database/corners/corner_lists.h"
#include "database/driving/sessions_and_laps.h"
#include "database/store.h"

#include <gmock/gmock.h>

namespace database {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct FocusOutcomes : StoreTest {
    PracticeKey new_session(std::string game = "acc") {
        // An hour between the sessions gives each its own place in time, which decides which one
        // is the last.
        clock.advance(std::chrono::hours(1));
        const PracticeKey key{
            create_session(db, {.track = {"spa"}, .car = {"Car"}, .game = std::move(game)}).value(), "Car",
            "spa"};
        // This is an EXPECT because an ASSERT returns without a value, which a function with a
        // result cannot do.
        EXPECT_TRUE(ensure_session_loss_context(db, key));
        return key;
    }
    void learn_corners() {
        // The new corners are later than every loss written so far, so those losses no longer fit
        // the numbering.
        clock.advance(std::chrono::minutes(1));
        const std::vector<names::CornerDefinition> corners{{.corner_number = 1, .distance_apex = 360}};
        ASSERT_TRUE(save_learned_corners(db, {{"spa"}, std::nullopt, "acc"}, corners, 7004));
    }
    void lose(const PracticeKey& session, std::int64_t corner, const std::string& cause, double seconds,
              std::int64_t firsts, std::int64_t passes = 0) {
        ASSERT_TRUE(upsert_session_cause_loss(db, session,
                                              {.segment = corner,
                                               .cause_kind = "loop.action." + cause,
                                               .measured_loss_s = seconds,
                                               .pass_count = passes,
                                               .ranked_first_count = firsts,
                                               .geometry_epoch = db.now()}));
    }
    void drive(const PracticeKey& session, int laps, bool is_wet) {
        for (int lap = 1; lap <= laps; ++lap) {
            // The clock moves by the lap time before each row, so completed_at is the end of the
            // lap. Each call numbers from 1 again, so a session may hold the same lap number
            // twice; the time is what orders them.
            clock.advance(std::chrono::seconds(150));
            ASSERT_TRUE(
                db.run("INSERT INTO laps (session_id, lap_number, lap_time, completed_at, is_wet) "
                       "VALUES (?, ?, 150, ?, ?)",
                       session.session_id, lap, db.now(), is_wet));
        }
    }
    std::vector<std::string> briefing(const PracticeKey& session) {
        std::vector<std::string> rows;
        const auto losses = load_last_session_losses(db, session);
        for (const CauseLossRow& row : losses.value())
            rows.push_back(
                fmt::format("{} {} {}", row.segment, row.cause_kind.substr(12), row.measured_loss_s));
        return rows;
    }
};

TEST_F(FocusOutcomes, the_last_session_tells_its_habits_by_what_they_cost) {
    learn_corners();
    lose(new_session(), 9, "no_coast", 50, 2);
    const PracticeKey last = new_session();
    lose(last, 1, "brake_later", 1, 2);
    // The same cause again replaces the loss of 1 s with 2 s and does not add up to 3.
    lose(last, 1, "brake_later", 2, 2);
    // Only one row of a corner is told, so this one stays behind brake_later.
    lose(last, 1, "no_coast", 2, 2);
    // The dearest of the plausible ones, and ranked first five times, yet this kind of cause is
    // not told.
    lose(last, 2, "apex_gear", 9, 5);
    lose(last, 3, "carry_speed", 8, 0);
    lose(last, 4, "no_coast", 3, 2);
    lose(last, 5, "no_coast", 1, 2);
    lose(last, 6, "no_coast", 60, 1);  // that was chance
    // It was first twice like the others, but in seven passes that is too seldom for a habit.
    lose(last, 7, "no_coast", 60, 2, 7);
    // A later session in another game does not become the last one for this game.
    lose(new_session("lmu"), 7, "no_coast", 70, 2);
    const PracticeKey now = new_session();
    // The remaining three are sorted by their cost, not by corner.
    EXPECT_THAT(briefing(now), ElementsAre("4 no_coast 3", "1 brake_later 2", "5 no_coast 1"));
    learn_corners();
    EXPECT_THAT(briefing(now), IsEmpty());
}

TEST_F(FocusOutcomes, neither_a_visit_to_the_garage_nor_a_short_race_is_the_last_session) {
    lose(new_session(), 1, "brake_later", 2, 2);
    const PracticeKey race = new_session(), now = new_session();
    lose(race, 3, "no_coast", 1, 1);
    for (int lap = 1; lap <= 4; ++lap) {
        // This is asked with 0, 1, 2 and 3 laps in the race. The first lap is excluded from
        // coaching, so at most two count here, and the session before still speaks.
        EXPECT_THAT(briefing(now), ElementsAre("1 brake_later 2"));
        ASSERT_TRUE(
            db.run("INSERT INTO laps (session_id, lap_number, lap_time, excluded_from_coaching) "
                   "VALUES (?1, ?2, 140, ?2 = 1)",
                   race.session_id, lap));
    }
    // With the fourth lap three of them count, and the race is now the last session. Its one loss
    // was ranked first only once.
    EXPECT_THAT(briefing(now), IsEmpty()) << "what showed once in it is no habit";
}

// He brakes earlier in the rain, and the next dry evening would begin with that.
TEST_F(FocusOutcomes, a_wet_session_teaches_nothing_but_itself) {
    lose(new_session(), 1, "brake_later", 2, 2);
    const PracticeKey wet = new_session();
    // The loss is written after one dry lap and before two wet ones, so it belongs to the wet part
    // of the evening.
    drive(wet, 1, false);
    lose(wet, 3, "no_coast", 9, 2);
    drive(wet, 2, true);
    const PracticeKey now = new_session();
    EXPECT_THAT(briefing(now), ElementsAre("1 brake_later 2"));
    const auto own = load_session_losses(db, wet.session_id);
    ASSERT_THAT(own.value(), SizeIs(1));
    EXPECT_EQ(own->front().segment, 3);
    EXPECT_THAT(load_session_losses(db, now.session_id).value(), IsEmpty()) << "and none of another evening";
}

TEST_F(FocusOutcomes, a_dry_stint_is_not_forgotten_for_the_rain_behind_it) {
    lose(new_session(), 1, "brake_later", 2, 2);
    const PracticeKey last = new_session();
    lose(last, 2, "no_coast", 1, 2);
    drive(last, 3, false);
    // The same corner and cause again, but 450 s later and after the dry laps. This must not
    // overwrite the loss of 1 s that belongs to them.
    lose(last, 2, "no_coast", 20, 4);
    lose(last, 3, "brake_later", 9, 4);
    drive(last, 5, true);
    // The dry value is found again, and corner 3, which only cost time in the rain, is missing.
    EXPECT_THAT(briefing(new_session()), ElementsAre("2 no_coast 1"));
}

// Who asks what to work on is in the rain, and the dry laps before it are another matter.
TEST_F(FocusOutcomes, a_session_that_turned_wet_has_the_lessons_of_its_last_laps) {
    const PracticeKey session = new_session();
    const auto lap = [&](bool is_wet) {
        ASSERT_TRUE(
            db.run("INSERT INTO laps (session_id, lap_number, lap_time, completed_at, is_wet) "
                   "VALUES (?, 1, 150, ?, ?)",
                   session.session_id, db.now(), is_wet));
    };
    const auto lessons = [&](bool is_wet) {
        std::vector<std::int64_t> corners;
        // The flag says which kind of lap the lessons are for.
        const auto losses = load_session_losses(db, session.session_id, is_wet);
        for (const CauseLossRow& row : losses.value()) corners.push_back(row.segment);
        return corners;
    };
    lose(session, 1, "brake_later", 2, 2);
    // The pauses keep the loss, the dry lap and the wet lap apart in time.
    clock.advance(std::chrono::minutes(10));
    lap(false);
    EXPECT_THAT(lessons(false), ElementsAre(1));
    EXPECT_THAT(lessons(true), IsEmpty()) << "it has just begun to rain";
    clock.advance(std::chrono::minutes(10));
    lap(true);
    EXPECT_THAT(lessons(true), IsEmpty()) << "there is nothing yet to hold a wet lap against";
    lose(session, 3, "no_coast", 1, 2);
    EXPECT_THAT(lessons(true), ElementsAre(3));
}

TEST_F(FocusOutcomes, what_was_put_right_is_no_lesson_for_the_next_session) {
    learn_corners();
    const PracticeKey last = new_session();
    // The losses are 3, 2 and 1 s for the corners 1, 2 and 3, each ranked first twice.
    for (const int corner : {1, 2, 3}) lose(last, corner, "brake_later", 4 - corner, 2);
    FocusOutcomeRow row{.session = last,
                        .segment = 1,
                        .cause_kind = "loop.action.brake_later",
                        .heard_tries = 2,
                        .before_mean_s = 13.8,
                        .before_count = 2,
                        .after_mean_s = 13.4,
                        .after_count = 3,
                        .outcome = "open_at_session_end",
                        .opened_at = static_cast<double>(db.now()),
                        .closed_at = static_cast<double>(db.now())};
    // In corner 1 the mean fell from 13.8 to 13.4 s over three passes afterwards, so it is dropped
    // from the next briefing.
    ASSERT_TRUE(insert_focus_outcome(db, row));
    row.segment = 2;
    row.after_count = 1;  // too few to tell
    ASSERT_TRUE(insert_focus_outcome(db, row));
    row.segment = 3;
    row.after_count = 3;
    row.reference_delta_before_s = 0.7;
    // Of the 0.7 s to the reference 0.3 are won and 0.4 are left, so the corner stays a lesson.
    row.reference_delta_after_s = 0.4;  // better, with most of it still to find
    ASSERT_TRUE(insert_focus_outcome(db, row));
    EXPECT_THAT(briefing(new_session()), ElementsAre("2 brake_later 2", "3 brake_later 1"));
}

TEST_F(FocusOutcomes, so_does_the_first_one_on_a_track_whose_corners_it_has_found) {
    const PracticeKey first = new_session();
    lose(first, 8, "no_coast", 50, 2);
    learn_corners();
    const PracticeKey now = new_session();
    EXPECT_THAT(briefing(now), IsEmpty()) << "of the corners as they were numbered before";
    // The session is older than the corners, but this loss is written after they were learned and
    // so fits their numbers.
    lose(first, 1, "brake_later", 2, 2);
    EXPECT_THAT(briefing(now), ElementsAre("1 brake_later 2"));
}

TEST_F(FocusOutcomes, the_history_goes_by_the_times_and_leaves_out_what_was_relearned_meanwhile) {
    const PracticeKey session = new_session();
    learn_corners();
    const auto learned = static_cast<double>(db.now());
    FocusOutcomeRow row{.session = session,
                        .heard_tries = 1,
                        .before_mean_s = 10.4,
                        .before_count = 4,
                        .after_mean_s = 10.2,
                        .after_count = 3,
                        .outcome = "no_gain",
                        .opened_at = learned + 5,
                        .closed_at = learned + 9};
    ASSERT_TRUE(insert_focus_outcome(db, row));
    // The same times without a heard tip prove nothing for the coach, so the outcome stays
    // no_gain. The row before, with one heard try and 0.2 s won, counts as worked.
    row.heard_tries = 0;
    ASSERT_TRUE(insert_focus_outcome(db, row));
    row.reference_censored = row.corner_removed = true;
    ASSERT_TRUE(insert_focus_outcome(db, row));
    // It was opened before the corners were learned and closed after, so its two means may belong
    // to different corners. The history leaves it out.
    row.opened_at = learned - 5;
    ASSERT_TRUE(insert_focus_outcome(db, row));
    const auto is = [&](const char* outcome) { return FieldsAre("", outcome, 0, session.session_id); };
    EXPECT_THAT(load_focus_history(db).value(), ElementsAre(is("worked"), is("no_gain"), is("censored")));
    // COUNT skips NULL, so only the last two rows, with the corner removed, have a time there. The
    // one that the history leaves out is still stored.
    EXPECT_EQ(db.row<int>("SELECT COUNT(corner_removed_at) FROM coaching_focus_outcomes"), 2);
}

}
}
