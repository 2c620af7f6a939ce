/*
 * Stores sessions of one lap apiece, deletes one through delete_session and checks what is left of
 * the personal bests, the dependent rows and the setup snapshots. drive() adds one session and one
 * lap at a time, so session id and lap id are the same number, and the tests use one for the
 * other.
 */
#include "database/upkeep/delete_session.h"

#include "database/setups/snapshots.h"
#include "database/store.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAre;

namespace {

class DeleteSession : public StoreTest {
protected:
    struct Driven {
        double time;
        std::optional<std::string> layout = {};
        int rain = 0;
        // best() stores this car as bmw_m4_gt3 and Spa as spa, so a replacement is found only if
        // the different spellings are matched.
        std::string car = "BMW M4 GT3 #7";
    };
    // One session with one lap
    std::int64_t drive(const Driven& lap) {
        const auto session =
            db.insert({"INSERT INTO sessions (track_name, car_name, started_at, session_type, game)",
                       "VALUES ('Spa', ?1, 1, 10, 'acc')"},
                      lap.car)
                .value();
        EXPECT_TRUE(db.run(
            {"INSERT INTO laps (session_id, lap_number, lap_time, sector_1_time, completed_at, track_layout,",
             "rain_intensity_max) VALUES (?1, 1, ?2, 1.9, 77, ?3, ?4)"},
            session, lap.time, lap.layout, lap.rain));
        return session;
    }
    void best(std::int64_t lap_id, const std::optional<std::string>& layout, bool wet = false) {
        ASSERT_TRUE(
            db.run({"INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at,",
                    "session_type, game, track_layout, is_wet)",
                    "VALUES ('spa', 'bmw_m4_gt3', 1, ?1, 1, 10, 'acc', ?2, ?3)"},
                   lap_id, layout, wet));
    }
};

TEST_F(DeleteSession, the_next_best_lap_of_the_same_layout_and_weather_takes_over) {
    const std::int64_t gone = drive({.time = 100, .layout = "gp"});
    drive({.time = 101, .layout = "gp"});
    drive({.time = 60, .layout = "short"});
    drive({.time = 90, .layout = "gp", .rain = 3});
    drive({.time = 80, .layout = "gp", .car = "Ferrari 296 GT3"});
    // Four bests hang on the lap that goes. Dry gp passes to lap 2 with 101 and wet gp to lap 4
    // with 90. No lap lacks a layout and none was driven in the wet on short, so those two rows
    // vanish.
    best(gone, "gp");
    best(gone, std::nullopt);
    best(gone, "gp", true);
    best(gone, "short", true);
    EXPECT_EQ(delete_session(db, gone).value(), 1);
    // The sector time of 1.9 in the laps is not carried over but comes back as null, while
    // achieved_at is the 77 at which the new best lap was completed.
    EXPECT_THAT(
        (db.rows<std::string, double, std::int64_t, std::optional<double>, std::int64_t>(
               "SELECT track_layout, best_lap_time, lap_id, best_sector_1, achieved_at FROM personal_bests")
             .value()),
        ElementsAre(std::tuple("gp", 101.0, 2, std::nullopt, 77),
                    std::tuple("gp", 90.0, 4, std::nullopt, 77)));
}

TEST_F(DeleteSession, everything_that_belongs_to_it_goes_or_nothing) {
    const std::int64_t gone = drive({.time = 100});
    const std::int64_t other = drive({.time = 101});
    for (const std::int64_t id : {gone, other}) {
        ASSERT_TRUE(db.run(
            "INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed) VALUES (?1, 1, 1, 1)",
            id));
        ASSERT_TRUE(db.run("INSERT INTO samples.opponent_meta (lap_id, opponent_id) VALUES (?1, 1)", id));
        ASSERT_TRUE(db.run(
            "INSERT INTO brake_points (lap_id, distance, speed, brake_pressure) VALUES (?1, 1, 1, 1)", id));
        ASSERT_TRUE(db.run("INSERT INTO coaching_session_loss_contexts (session_id) VALUES (?1)", id));
    }
    // Six rows per session, one in each table: 12 for both sessions, and 6 once one is deleted.
    // The samples tables count too, as they have to be rolled back with the rest.
    constexpr Sql left =
        R"sql(
        SELECT (SELECT COUNT(*) FROM sessions) + (SELECT COUNT(*) FROM laps) + (SELECT COUNT(*) FROM brake_points)
            + (SELECT COUNT(*) FROM samples.telemetry_samples) + (SELECT COUNT(*) FROM samples.opponent_meta)
            + (SELECT COUNT(*) FROM coaching_session_loss_contexts))sql";
    // Makes the delete from sessions fail, wherever it stands in the order of deletes; rows
    // removed before it must then come back.
    ASSERT_TRUE(
        db.run_script("CREATE TRIGGER stop BEFORE DELETE ON sessions BEGIN SELECT RAISE(ABORT, 'no'); END"));
    EXPECT_FALSE(delete_session(db, gone));
    EXPECT_EQ(db.row<int>(left).value(), 12);
    ASSERT_TRUE(db.run_script("DROP TRIGGER stop"));
    EXPECT_EQ(delete_session(db, gone).value(), 1);
    EXPECT_EQ(db.row<int>(left).value(), 6);
    // An unknown id is no error: the call succeeds and reports zero.
    EXPECT_EQ(delete_session(db, 4711).value(), 0);
}

TEST_F(DeleteSession, its_setup_stays_but_no_longer_counts_as_fast) {
    const std::int64_t gone = drive({.time = 100}), other = drive({.time = 101});
    // created_at is the id, so the snapshot of the second session is the newer one and comes first
    // in the list below.
    for (const std::int64_t id : {gone, other}) {
        const std::string session = std::to_string(id);
        ASSERT_TRUE(insert_setup_snapshot(
            db, {.car = "porsche", .track = "spa", .session_id = session, .created_at = id, .rear_wing = 5}));
        ASSERT_TRUE(finalize_snapshot_pace(db, {"porsche"}, {"spa"}, session, {}));
        ASSERT_TRUE(add_slides(db, id, id, {.laps = 1}));
    }
    ASSERT_TRUE(delete_session(db, gone));
    const auto snapshots = get_setup_snapshots(db, {"porsche"}, {"spa"}).value();
    ASSERT_EQ(snapshots.size(), 2);
    const auto figures = [](const SetupSnapshotRecord& of) {
        return std::tuple(of.rear_wing, of.total_laps, of.avg_lap_time, of.slides.laps);
    };
    // The remaining session keeps its one lap at 101. The setup of the deleted one keeps its rear
    // wing of 5 but loses laps, average and slides.
    EXPECT_EQ(figures(snapshots[0]), std::tuple(5, 1, 101, 1U));
    EXPECT_EQ(figures(snapshots[1]), std::tuple(5, 0, std::nullopt, 0U));

    ASSERT_TRUE(delete_session(db, other));
    EXPECT_TRUE(has_driven_setups(db, {"porsche"}, {"spa"}).value());
}

}
