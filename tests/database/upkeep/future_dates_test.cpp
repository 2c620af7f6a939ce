/*
 * Stores sessions at chosen days from now, some of them ahead of it, runs move_future_dates_back
 * and reads the days back. drive() turns a day number into started_at and days() turns it back
 * again, so a case is just two lists of days. The tests cover what moves, what must stay and which
 * other tables follow the session.
 */
#include "database/upkeep/future_dates.h"

#include "database/store.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAreArray;

namespace {

class FutureDates : public StoreTest {
protected:
    // Sessions of an hour, with the day on which each began by the clock of that evening; 0 is now.
    void drive(const std::vector<int>& days) {
        ASSERT_TRUE(db.run_script("DELETE FROM sessions; DELETE FROM laps"));
        for (const int day : days) {
            // Begins two hours before the present time of that day, and its lap ends an hour
            // later, so a session of day 0 is already over.
            const auto began = db.now() + day * 86'400 - 7200;
            const auto session = db.insert(
                "INSERT INTO sessions (track_name, car_name, started_at) VALUES ('spa', 'a', ?1)", began);
            ASSERT_TRUE(db.run("INSERT INTO laps (session_id, lap_number, completed_at) VALUES (?1, 1, ?2)",
                               *session, began + 3600));
        }
    }
    std::vector<int> days() {
        // Adds the two hours again and rounds to whole days, so a shift of an hour or so does not
        // change the number.
        return db
            .rows<int>(
                "SELECT CAST(ROUND((started_at + 7200 - ?1) / 86400.0) AS INTEGER) FROM sessions ORDER BY "
                "session_id",
                db.now())
            .value();
    }
};

TEST_F(FutureDates, an_evening_with_the_clock_ahead_comes_back_to_its_place) {
    // A block ahead keeps its gaps: 22, 25 and 27 become -5, -2 and 0, shifted by 27. With later
    // sessions after it, an evening goes next to the one that follows: 300 before -3 becomes -3.
    // Day 1 begins 22 hours ahead and is left alone.
    const struct {
        const char* what;
        std::vector<int> driven, expected;
    } cases[] = {
        {"the last evening, a year ahead", {-9, -5, -3, 363}, {-9, -5, -3, 0}},
        {"a week of them, a month ahead",
         {-30, -29, -28, -27, -26, -10, 22, 25, 27},
         {-30, -29, -28, -27, -26, -10, -5, -2, 0}},
        {"an old one, with others since", {-9, 300, -3, -1}, {-9, -3, -3, -1}},
        {"two, by different clocks", {-9, -8, 300, -6, -5, 20, -1}, {-9, -8, -6, -6, -5, -1, -1}},
        {"the first one", {300, -3, -1}, {-3, -3, -1}},
        {"hours ahead", {-9, -5, 1}, {-9, -5, 1}},
    };
    for (const auto& [what, driven, expected] : cases) {
        drive(driven);
        // The second run must change nothing, as the first leaves no date to move.
        for (int start = 0; start < 2; ++start) {
            ASSERT_TRUE(move_future_dates_back(db));
            EXPECT_THAT(days(), ElementsAreArray(expected)) << what;
        }
        EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM sessions a JOIN sessions b ON a.session_id < "
                              "b.session_id AND a.started_at > b.started_at")
                      .value(),
                  0)
            << what;
        EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM laps JOIN sessions USING (session_id) WHERE completed_at "
                              "= started_at + 3600")
                      .value(),
                  driven.size())
            << what;
    }
}

TEST_F(FutureDates, nothing_moves_while_today_s_clock_is_behind) {
    // In the third list 3, 9 and 14 carry on the rhythm of the days before, unlike the gap of 32
    // days from -10 to 22 in the test above.
    for (const std::vector<int>& driven : {std::vector<int>{9000, 9003, 9005},  // an empty battery
                                           {9000, 9003, 0, 9005, 9006},         // and once before
                                           {-20, -15, -10, -5, -1, 3, 9, 14},   // two weeks
                                           {}}) {
        drive(driven);
        ASSERT_TRUE(move_future_dates_back(db));
        EXPECT_EQ(days(), driven);
    }
}

TEST_F(FutureDates, all_that_was_stored_that_evening_moves_with_it) {
    drive({-9, -5, -3, 363});
    const auto evening = db.now() + 363 * 86'400 - 5400;  // between the start and the end of its lap
    // Each pair stores the evening in one table and reads it back. The 5 in the columns for first
    // dates must stay, or the select finds no row, and the added 0.5 must survive the move.
    constexpr std::array<std::array<Sql, 2>, 6> rows{{
        {"INSERT INTO learned_corner_epochs (track_name, first_learned_at) VALUES ('spa', ?1)",
         "SELECT first_learned_at FROM learned_corner_epochs"},
        {"INSERT INTO driver_stats (id, first_session_date, last_session_date) VALUES (1, 5, ?1)",
         "SELECT last_session_date FROM driver_stats WHERE first_session_date = 5"},
        {"INSERT INTO driver_struggle_areas (track_name, corner_name, issue_type, first_detected, "
         "last_detected) "
         "VALUES ('spa', 'T1', 'x', 5, ?1)",
         "SELECT last_detected FROM driver_struggle_areas WHERE first_detected = 5"},
        {"INSERT INTO setup_telemetry_history (car, track, condition_key, last_updated) VALUES ('a', 'b', "
         "'c', ?1)",
         "SELECT last_updated FROM setup_telemetry_history"},
        {"INSERT INTO coaching_focus_outcomes (opened_at) VALUES (?1 + 0.5)",
         "SELECT CAST(opened_at - 0.5 AS INTEGER) FROM coaching_focus_outcomes"},
        {"INSERT INTO coaching_session_cause_losses (geometry_epoch) VALUES (?1)",
         "SELECT geometry_epoch FROM coaching_session_cause_losses"},
    }};
    for (const auto& [insert, select] : rows) ASSERT_TRUE(db.run(insert, evening)) << insert.text();
    ASSERT_TRUE(move_future_dates_back(db));
    // The lap ended 3600 seconds before now on day 363, and the move brings that end to now. The
    // evening, 1800 seconds before the end, therefore lands at now - 1800 and not at now - 5400.
    for (const auto& [insert, select] : rows)
        EXPECT_EQ(db.row<std::int64_t>(select).value(), db.now() - 1800) << select.text();
}

}
