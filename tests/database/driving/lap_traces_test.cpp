/*
 * Checks the queries that turn stored samples into traces, opponents' paths, lists of sessions to
 * view, laps for drills and brake points. Laps come from drive, and UPDATE statements then take
 * values away to imitate games that do not tell everything. The expected JSON fixes the names and
 * order of fields as well as their values.
 */
#include "database/driving/lap_traces.h"

#include "base/record/json.h"
#include "database/driving/brake_points.h"
#include "database/driving/driver.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class LapTraces : public DrivingTest {
protected:
    // Writes straight to lap 1, which need not exist. The place is the same in each row but for
    // the height, where nullopt is stored as NULL.
    void opponent(int id, double time, std::optional<double> height = 1) {
        ASSERT_TRUE(
            db.run("INSERT INTO samples.opponent_samples (lap_id, timestamp, opponent_id, world_x, world_y, "
                   "world_z) VALUES (1, ?1, ?2, 4, ?3, 5)",
                   time, id, height));
    }
};

TEST_F(LapTraces, a_lap_without_places_has_none) {
    start({});
    drive({.time = 100.5, .number = 1, .start_speed = 20, .samples = 2});
    const std::int64_t nowhere = drive({.number = 2, .samples = 2});
    // Without world_x a sample has no place, so the map and the 3D trace are empty, while inputs
    // and speed by distance still have their two samples.
    ASSERT_TRUE(db.run("UPDATE samples.telemetry_samples SET world_x = NULL WHERE lap_id = ?1", nowhere));
    EXPECT_THAT(get_lap_map_points(db, nowhere).value(), IsEmpty());
    EXPECT_THAT(get_lap_trace_3d(db, nowhere).value(), IsEmpty());
    EXPECT_THAT(get_lap_inputs(db, nowhere).value(), SizeIs(2));
    EXPECT_THAT(get_lap_speed_by_distance(db, nowhere).value(), SizeIs(2));
    // Only the lap with places is offered. It began at 20, below the limit of 50, and is therefore
    // told as a pit lap.
    EXPECT_EQ(to_json(get_session_lap_options(db, 1).value()),
              R"([{"lap_id":1,"lap_number":1,"lap_time":100.5,"is_valid":true,"is_pit_lap":true}])");
    EXPECT_EQ(
        to_json(get_lap_map_points(db, 1).value()),
        R"([{"x":0.0,"z":3.0,"speed":0.0,"distance":0.0},{"x":1.0,"z":3.0,"speed":0.0,"distance":10.0}])");
}

TEST_F(LapTraces, trucks_of_raceroom_show_the_gears_that_the_driver_knows) {
    start({.car = "Race Truck", .game = "raceroom"});
    start({.car = "Race Truck", .game = "ams2"});
    for (const std::int64_t session : {1, 2}) drive({.session = session, .samples = 1});
    // Both laps hold gear 7, but for the truck in raceroom it is shown as 4. A missing height is
    // read as 0.
    ASSERT_TRUE(db.run("UPDATE samples.telemetry_samples SET gear = 7, world_y = NULL, abs = NULL"));
    EXPECT_EQ(get_lap_trace_3d(db, 1)->at(0).gear, 4);
    EXPECT_EQ(get_lap_inputs(db, 1)->at(0).gear, 4);
    EXPECT_EQ(get_lap_trace_3d(db, 2)->at(0).gear, 7);
    EXPECT_EQ(get_lap_trace_3d(db, 2)->at(0).y, 0);
}

TEST_F(LapTraces, each_opponent_has_its_own) {
    for (const double time : {2.0, 1.0}) {
        opponent(9, time);
        opponent(7, time, std::nullopt);
    }
    ASSERT_TRUE(db.run("INSERT INTO samples.opponent_meta VALUES (1, 9, '46', 'V. Fast', NULL)"));
    // Row 1 is opponent 9 at 2.0. Text in place of a number costs that point alone, and the
    // opponent keeps the one at 1.0.
    ASSERT_TRUE(db.run("UPDATE samples.opponent_samples SET world_x = 'x' WHERE rowid = 1"));
    EXPECT_EQ(
        to_json(get_lap_opponents_3d(db, 1).value()),
        R"([{"opponent_id":7,"car_number":null,"name":null,"points":[)"
        R"({"t":1.0,"x":4.0,"y":0.0,"z":5.0,"heading":null},{"t":2.0,"x":4.0,"y":0.0,"z":5.0,"heading":null}]},)"
        R"({"opponent_id":9,"car_number":"46","name":"V. Fast","points":[)"
        R"({"t":1.0,"x":4.0,"y":1.0,"z":5.0,"heading":null}]}])");
}

TEST_F(LapTraces, a_track_can_be_viewed_once_enough_laps_show_it) {
    const std::int64_t spa = start({}), spa_again = start({}), monza = start({.track = "monza"}),
                       nameless = start({.game = ""});
    start({.track = "imola"});
    drive({.session = spa, .samples = 1});
    drive({.session = spa, .valid = false, .samples = 1});
    drive({.session = spa_again, .start_speed = 30, .samples = 1});
    for (int i = 0; i < 3; ++i) drive({.session = nameless, .samples = 1});
    drive({.session = monza, .samples = 1});
    const auto targets = [&] { return list_viewer_targets(db, 3).value(); };
    const auto session = [](std::int64_t id, std::int64_t laps) {
        return testing::AllOf(Field(&ViewerTarget::session_id, id), Field(&ViewerTarget::sample_laps, laps));
    };
    // Laps add up over the sessions of a track, and invalid and slow ones count towards the 3
    // needed; sample_laps counts the clean ones alone, hence 0 and 1.
    EXPECT_THAT(targets(), ElementsAre(session(spa_again, 0), session(spa, 1)));
    // A stored geometry makes up for missing laps: monza has just one and is now listed.
    ASSERT_TRUE(db.run("INSERT INTO track_geometry VALUES (1, 'monza', 'acc', 1, 3, 1, 1, 1, '[]')"));
    EXPECT_THAT(targets(), ElementsAre(session(monza, 1), session(spa_again, 0), session(spa, 1)));
}

TEST_F(LapTraces, drills_take_the_fastest_clean_laps) {
    EXPECT_FALSE(get_session_lap_traces(db, 1));
    start({});
    // Gives 20 laps from 100 down to 81, then 100 and 99 again. The fastest is lap 20, the only
    // one of them with samples.
    for (int i = 0; i < 22; ++i) drive({.time = 100.0 - i % 20, .samples = i == 19 ? 3 : 0});
    drive({.time = 70, .start_speed = 30});
    // The sample at 0 is in the pits and left out of the trace; the one at 1 loses its position
    // and shows x and z as 0.
    ASSERT_TRUE(db.run("UPDATE samples.telemetry_samples SET is_in_pit = 1 WHERE timestamp = 0"));
    // Not every game tells where the car is.
    ASSERT_TRUE(
        db.run("UPDATE samples.telemetry_samples SET world_x = NULL, world_z = NULL WHERE timestamp = 1"));
    const DrillSession session = get_session_lap_traces(db, 1).value();
    // The lap of 70 began slowly and is left out, and the limit of 20 cuts off both laps of 100.
    ASSERT_EQ(session.laps.size(), 20);
    EXPECT_EQ(session.laps[0].lap_time, 81);
    EXPECT_EQ(
        to_json(session.laps[0].points),
        R"([{"t":1.0,"d":10.0,"x":0.0,"y":2.0,"z":0.0,"speed":0.0,"brake":0.0,"throttle":0.0,"tc":null},)"
        R"({"t":2.0,"d":20.0,"x":2.0,"y":2.0,"z":3.0,"speed":0.0,"brake":0.0,"throttle":0.0,"tc":null}])");
    // Index 18 counts up from 81 to 99, the time of both lap 2 and lap 22.
    EXPECT_EQ(session.laps[18].lap_id, 2) << "of equal laps the earlier one comes first";
}

TEST_F(LapTraces, brake_points_come_in_the_order_of_the_track) {
    const std::int64_t lap = drive({.session = start({})});
    // The farther point is stored first, so only sorting can bring 300 before 900.
    for (const float distance : {900.F, 300.F}) {
        ASSERT_TRUE(insert_brake_point(db, lap, {distance, 250, 0.11F}));
        ASSERT_TRUE(insert_brake_release_point(db, lap, {distance + 100, 90, 0.95F, 2.5}));
    }
    const LapBrakePoints points = get_brake_points(db, lap).value();
    EXPECT_EQ(points.polling_rate_hz, 30.30303F);
    EXPECT_THAT(points.points,
                ElementsAre(Field(&BrakePointRow::distance, 300), Field(&BrakePointRow::distance, 900)));
    EXPECT_THAT(
        (db.rows<double, double>("SELECT distance, brake_duration FROM brake_release_points").value()),
        testing::Contains(std::tuple(400, 2.5)));
    EXPECT_EQ(get_brake_points(db, 99)->polling_rate_hz, std::nullopt);
}

}
