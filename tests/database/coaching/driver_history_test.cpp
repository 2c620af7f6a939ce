/*
 * Checks what the store remembers about a driver over many evenings: visits, laps, best times and
 * the corners that give trouble. Each test writes through the recording functions, moves the clock
 * of the store by hand where days matter, and reads the counts back. The later tests follow a
 * struggle from its first record through being resolved to coming back, and show when it is frozen
 * because it belongs to an older list of corners.
 */
#include "database/coaching/driver_history.h"

#include "database/coaching/struggles.h"
#include "database/corners/corner_lists.h"
#include "database/driving/personal_bests.h"
#include "database/driving/sessions_and_laps.h"
#include "database/store.h"

#include <cmath>

using namespace database;
using namespace std::chrono_literals;

namespace {

struct DriverHistory : StoreTest {
    const TrackName spa{"spa"};
    const StruggleKey late_exit{{{"Österreichring"}, "gp", "lmu"}, "Remus", StruggleIssue::exit_speed};
};

TEST_F(DriverHistory, counts_sessions_and_laps) {
    EXPECT_EQ(days_since_last_session(db), 0);
    EXPECT_EQ(days_since_track_visit(db, spa).value(), std::nullopt);
    EXPECT_EQ(record_driver_session(db)->total_sessions, 1);
    EXPECT_EQ(record_track_session(db, spa)->session_count, 1);
    // Days are counted as full spans of 24 hours: one second short of that is still 0.
    clock.advance(24h - 1s);
    EXPECT_EQ(days_since_last_session(db), 0);
    clock.advance(1s);
    EXPECT_EQ(days_since_last_session(db), 1);
    EXPECT_EQ(days_since_track_visit(db, spa).value(), 1);

    struct Case {
        DrivenLap lap;
        std::optional<double> best;
    };
    // An invalid lap sets no best time, a slower one does not replace it, and a valid 90.5 whose
    // third flag is false does not either.
    for (const auto& [lap, best] : {Case{{91.9, false}, std::nullopt},
                                    {{91.9, true}, 91.9},
                                    {{95, true}, 91.9},
                                    {{90.5, true, false}, 91.9},
                                    {{90.5, true}, 90.5}}) {
        ASSERT_TRUE(record_driver_lap(db, lap));
        EXPECT_EQ(record_track_lap(db, spa, lap)->best_lap_time, best);
    }
    EXPECT_EQ(get_track_stats(db, spa).value()->lap_count, 5);
    // Only the first lap is invalid, so the fourth counts as valid here even though it could not
    // become the best.
    EXPECT_EQ(get_track_stats(db, spa).value()->valid_lap_count, 4);
    const DriverStats driver = get_driver_stats(db).value();
    EXPECT_EQ(driver.total_laps, 5);
    // Each lap adds its whole seconds, so 91.9 adds 91. The invalid lap is included, but only one
    // of the two laps of 90.5 is, which makes 367.
    EXPECT_EQ(driver.total_driving_time_secs, 91 + 91 + 95 + 90);
}

TEST_F(DriverHistory, an_evening_on_a_clock_that_is_behind_makes_no_long_break) {
    const auto drive = [&] {
        ASSERT_TRUE(record_driver_session(db));
        ASSERT_TRUE(record_track_session(db, spa));
    };
    drive();
    // The second evening is written with a date one year before the first.
    clock.advance(-24h * 365);
    drive();
    clock.advance(24h * 367);
    // The clock now stands two days after the first evening. The latest date counts and not the
    // one written last, which would give 367 days.
    EXPECT_EQ(days_since_last_session(db), 2);
    EXPECT_EQ(days_since_track_visit(db, spa).value(), 2);
}

TEST_F(DriverHistory, of_a_track_goes_on_under_another_name) {
    const TrackName numbered{"forza_530"}, monza{"monza"};
    ASSERT_TRUE(record_track_session(db, numbered));
    const CarName car{"forza_3422"};
    const auto session = create_session(db, {.track = numbered, .car = car, .game = "forza"}).value();
    const auto lap = create_lap(db, {.session_id = session, .lap_number = 2, .car = car}).value();
    ASSERT_TRUE(update_personal_best(
        db, {.track = numbered, .car = car, .lap_id = lap, .lap_time = 150, .game = "forza"}));
    ASSERT_TRUE(rename_track(db, numbered, spa, "Full Circuit"));
    // The visit under the old name has moved along, and this one makes it 2.
    EXPECT_EQ(record_track_session(db, spa)->session_count, 2);
    // The best lap moved to the new name and got the layout that the renaming gave it.
    const auto best = get_personal_best(db, {.track = spa, .car = car, .layout = Layout{"Full Circuit"}});
    EXPECT_EQ(best.value().value().lap_id, lap);
    EXPECT_EQ(db.row<std::string>("SELECT track_name FROM sessions").value(), spa.text);
    ASSERT_TRUE(record_track_session(db, monza));
    ASSERT_TRUE(rename_track(db, monza, spa, {}));
    // The target had a row of its own this time. Its count stays at 2, and the visit to monza is
    // not added.
    EXPECT_EQ(get_track_stats(db, spa).value()->session_count, 2);
}

TEST_F(DriverHistory, a_struggle_is_overcome_and_comes_back) {
    EXPECT_EQ(record_struggle(db, late_exit, "late throttle")->session_count, 1);
    // A record without a note keeps the note that is there.
    const auto again = record_struggle(db, late_exit).value();
    EXPECT_EQ(again.session_count, 2);
    EXPECT_EQ(again.notes, "late throttle");
    EXPECT_EQ(again.issue_type, StruggleIssue::exit_speed);
    EXPECT_EQ(get_active_struggles(db, late_exit.place)->size(), 1U);
    ASSERT_TRUE(resolve_struggle(db, late_exit));
    EXPECT_TRUE(get_active_struggles(db, late_exit.place)->empty());
    const auto back = record_struggle(db, late_exit).value();
    // A resolved struggle keeps its row and its id, but counts its sessions from 1 again.
    EXPECT_EQ(back.session_count, 1);
    EXPECT_EQ(back.id, again.id);
    EXPECT_FALSE(back.resolved);
}

TEST_F(DriverHistory, all_layouts_of_acc_are_one) {
    StruggleKey key{{{"spa"}, "endurance", "acc"}, "La Source", StruggleIssue::braking};
    ASSERT_TRUE(record_struggle(db, key));
    // For acc the layout is no part of the key, so without it the same row is found and counted
    // up.
    key.place.layout.reset();
    EXPECT_EQ(record_struggle(db, key)->session_count, 2);
}

TEST_F(DriverHistory, a_struggle_of_an_old_file_stays_as_it_is) {
    // The rows are written by hand because they have neither a layout nor a game, and the second
    // has its issue in another spelling.
    ASSERT_TRUE(db.run(
        "INSERT INTO driver_struggle_areas (track_name, corner_name, issue_type, first_detected, "
        "last_detected) VALUES (?1, 'Remus', 'exit_speed', 1, 1), (?1, 'Niki Lauda', 'EntrySpeed', 1, 1)",
        late_exit.place.track.folded()));
    const auto old = find_struggle(db, late_exit).value();
    ASSERT_TRUE(old);
    EXPECT_TRUE(struggle_is_frozen(db, *old, late_exit.place).value());
    // A frozen row is found but not counted up; the new record gets a row of its own.
    EXPECT_NE(record_struggle(db, late_exit)->id, old->id);
    ASSERT_TRUE(resolve_struggle(db, late_exit));
    const auto active = get_active_struggles(db, late_exit.place).value();
    // There are three rows by now and one was resolved. The other spelling, EntrySpeed, is read as
    // entry_speed.
    ASSERT_EQ(active.size(), 2U);
    EXPECT_EQ(active[1].issue_type, StruggleIssue::entry_speed);
}

TEST_F(DriverHistory, a_struggle_goes_by_the_corners_of_its_time) {
    const auto struggle = record_struggle(db, late_exit).value();
    EXPECT_FALSE(struggle_is_frozen(db, struggle, late_exit.place).value());
    // The clock does not move by itself, and the corners have to be learned later than the
    // struggle was seen.
    clock.advance(1s);
    const std::array corners{
        names::CornerDefinition{.corner_number = 1, .corner_name = "Turn 1", .distance_apex = 400}};
    ASSERT_TRUE(save_learned_corners(db, {{struggle.track_name}, "gp", "lmu"}, corners, 4300));
    EXPECT_TRUE(struggle_is_frozen(db, struggle, late_exit.place).value());
}

}
