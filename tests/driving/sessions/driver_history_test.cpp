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

}
