#include "driving/sessions/driver_history.h"

#include "database/store.h"

namespace {

using VisitOfTrack = StoreTest;

TEST_F(VisitOfTrack, another_layout_has_still_to_be_learned) {
    const names::TrackName track{"brands_hatch"};
    ASSERT_TRUE(record_track_session(db, track));
    for (int lap = 0; lap < 60; ++lap) ASSERT_TRUE(record_track_lap(db, track, {.lap_time = 50}));
    ASSERT_TRUE(
        db.run("INSERT INTO sessions (track_name, car_name, started_at) VALUES ('brands_hatch', 'car', 0)"));
    ASSERT_TRUE(db.run(
        "INSERT INTO laps (session_id, lap_number, lap_time, track_layout) VALUES (1, 1, 50, 'indy')"));
    const auto familiarity = [&](const std::optional<std::string>& layout) {
        return driving::DriverHistory().begin(db, {.track = track, .layout = layout}).familiarity;
    };
    EXPECT_EQ(familiarity("indy"), 2);
    EXPECT_EQ(familiarity("gp"), 1);
    EXPECT_EQ(familiarity(std::nullopt), 2) << "a game without layouts";
}

TEST_F(VisitOfTrack, who_drove_evenly_last_time_is_known_for_it) {
    const names::TrackName track{"spa"};
    const names::CarName car{"car"};
    const auto drives_evenly = [&](double apart, int laps = 6) {
        const auto session = create_session(db, {.track = track, .car = car, .game = "acc"}).value();
        for (int lap = 0; lap < laps; ++lap)
            EXPECT_TRUE(
                db.run("INSERT INTO laps (session_id, lap_number, lap_time, is_valid) "
                       "VALUES (?1, ?2, ?3, 1)",
                       session, lap + 2, 140 + (lap % 2) * apart));
        EXPECT_TRUE(create_session(db, {.track = track, .car = car, .game = "acc"}));  // the one that begins
        const driving::DriverHistory::Session now{.track = track, .car = car, .game = "acc"};
        const bool found = driving::DriverHistory().begin(db, now).drives_evenly;
        EXPECT_TRUE(db.run("UPDATE sessions SET started_at = started_at - 86400"));  // a day passes
        return found;
    };
    EXPECT_TRUE(drives_evenly(0.4));
    EXPECT_FALSE(drives_evenly(4));
    EXPECT_TRUE(drives_evenly(0.4, 3)) << "three laps a day";
    EXPECT_FALSE(drives_evenly(4, 3));
    const driving::DriverHistory::Session in_a_new_car{
        .track = track, .car = names::CarName{"another"}, .game = "acc"};
    EXPECT_TRUE(driving::DriverHistory().begin(db, in_a_new_car).drives_evenly);
}

// An update of the game has made the car slower, or he is out of practice.
TEST_F(VisitOfTrack, a_best_that_no_session_comes_near_any_more_is_out_of_reach) {
    const names::TrackName track{"spa"};
    const names::CarName car{"car"};
    const auto is_out_of_reach_after = [&](int sessions, double lap_time) {
        for (int i = 0; i < sessions; ++i) {
            clock.advance(std::chrono::hours(24));
            const auto session = create_session(db, {.track = track, .car = car, .game = "acc"}).value();
            for (int lap = 2; lap < 6; ++lap)
                EXPECT_TRUE(db.run(
                    "INSERT INTO laps (session_id, lap_number, lap_time, is_valid) VALUES (?1, ?2, ?3, 1)",
                    session, lap, lap_time));
            EXPECT_TRUE(update_personal_best(
                db,
                {.track = track, .car = car, .lap_id = session * 4, .lap_time = lap_time, .game = "acc"}));
        }
        return driving::DriverHistory()
            .begin(db, {.track = track, .car = car, .game = "acc"})
            .is_best_out_of_reach;
    };
    EXPECT_FALSE(is_out_of_reach_after(1, 140));
    EXPECT_FALSE(is_out_of_reach_after(4, 143)) << "one bad evening, or some";
    EXPECT_TRUE(is_out_of_reach_after(1, 143));
    EXPECT_FALSE(is_out_of_reach_after(1, 141));
}

}
