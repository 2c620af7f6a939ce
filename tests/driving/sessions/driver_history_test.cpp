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

}
