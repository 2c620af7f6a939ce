#include "database/coaching/analyzer_resets.h"
#include "database/coaching/consistency.h"
#include "database/coaching/tips.h"
#include "database/coaching/track_car_profile.h"
#include "database/driving/driver.h"

using namespace database;

namespace {

struct TrackCarHistory : DrivingTest {
    const TrackName spa{"spa"};
    const CarName porsche{"Porsche 911 GT3 R"};

    void drive_sectors(std::int64_t session, std::array<double, 3> sectors) {
        const std::int64_t lap = drive({.session = session, .time = sectors[0] + sectors[1] + sectors[2]});
        for (std::int32_t i = 0; i < 3; ++i)
            ASSERT_TRUE(update_lap_sector(
                db, lap, {i, static_cast<std::int32_t>(sectors[static_cast<std::size_t>(i)] * 1000)}));
    }
    std::int64_t start_with_best(double time) {
        const std::int64_t session = start({});
        drive({.session = session, .time = time + 1});
        drive({.session = session, .time = time});
        drive({.session = session, .time = 80, .valid = false});
        return session;
    }
};

TEST_F(TrackCarHistory, tells_how_evenly_the_driver_drives) {
    const std::int64_t even = start({}), uneven = start({}), short_one = start({});
    for (int lap = 0; lap < 3; ++lap) drive_sectors(even, {30, 30, 30});
    for (const double extra : {0.0, 1.0, 2.0}) drive_sectors(uneven, {30 + extra, 30, 30});
    drive_sectors(short_one, {30, 30, 30});

    const auto trend = get_consistency_trend(db, spa, porsche, 10, "acc").value();
    ASSERT_EQ(trend.size(), 2U);
    EXPECT_EQ(trend[0].session_id, uneven);
    EXPECT_NEAR(trend[0].lap_time_cv, 0.897, 0.001);
    EXPECT_NEAR(trend[0].overall_score, 100 - 20 * (0.897 + 2.634) / 2, 0.02);
    EXPECT_EQ(trend[0].valid_lap_count, 3);
    EXPECT_EQ(trend[1].overall_score, 100);
    EXPECT_TRUE(get_consistency_trend(db, spa, porsche, 1, {})->empty()) << "the last one was too short";
    EXPECT_TRUE(get_consistency_trend(db, spa, porsche, 10, "lmu")->empty());
}

TEST_F(TrackCarHistory, sums_up_a_car_on_a_track) {
    EXPECT_EQ(get_track_car_profile(db, spa, porsche, {})->first_session_date, std::nullopt);
    const std::int64_t first = start_with_best(92), second = start_with_best(91.5);
    start_with_best(91.5);
    start({});  // without a lap
    start_with_best(92.3);
    for (const char* status : {"played", "played", "skipped", "queued", "rejected"})
        ASSERT_TRUE(insert_coaching_tip(db, {.session_id = first, .text = "Brake later", .status = status}));

    const TrackCarProfile profile = get_track_car_profile(db, spa, porsche, "acc").value();
    EXPECT_EQ(std::tuple(profile.total_sessions, profile.total_laps), std::tuple(5, 12));
    EXPECT_EQ(std::tuple(profile.improving_count, profile.worsening_count, profile.stable_count),
              std::tuple(1, 1, 1));
    EXPECT_EQ(std::tuple(profile.best_lap_time, profile.best_lap_session_id), std::tuple(91.5, second));
    EXPECT_EQ(std::tuple(profile.total_tips, profile.played_tips, profile.skipped_tips), std::tuple(4, 2, 1));
}

TEST_F(TrackCarHistory, counts_how_often_an_analysis_began_anew) {
    ASSERT_TRUE(record_analyzer_resets(db, {.reset = {"fuel", "brakes"}}));
    clock.advance(std::chrono::seconds(10));
    ASSERT_TRUE(record_analyzer_resets(db, {.reset = {"fuel"}, .skipped = {"brakes"}}));
    using Row = std::tuple<std::string, int, int, std::optional<int>, std::optional<int>>;
    EXPECT_EQ((db.rows<std::string, int, int, std::optional<int>, std::optional<int>>(
                     "SELECT analyzer, reset_count, skipped_count, ?1 - last_reset_at, ?1 - last_skipped_at "
                     "FROM analyzer_resets ORDER BY analyzer",
                     db.now())
                   .value()),
              (std::vector<Row>{{"brakes", 1, 1, 10, 0}, {"fuel", 2, 0, 0, std::nullopt}}));
}

}
