/*
 * Checks what is derived from a driver's past with one car on one track: how even the laps are,
 * which layout each figure belongs to, the summary of all sessions, and how often analyzers were
 * reset. Helpers store laps with known times, so that the expected scores can be worked out by
 * hand. Sessions are told apart by the order in which they are started, and results are expected
 * newest first.
 */
#include "database/coaching/analyzer_resets.h"
#include "database/coaching/consistency.h"
#include "database/coaching/tip_trends.h"
#include "database/coaching/tips.h"
#include "database/coaching/track_car_profile.h"
#include "database/driving/driver.h"
#include "database/driving/session_history.h"

using namespace database;

namespace {

struct TrackCarHistory : DrivingTest {
    const TrackName spa{"spa"};
    const CarName porsche{"Porsche 911 GT3 R"};

    // The lap time is the sum of the sectors, so the two always agree. Sectors are numbered from 0
    // and stored in milliseconds, and the lap has to exist first because its id is needed.
    void drive_sectors(std::int64_t session, std::array<double, 3> sectors) {
        const std::int64_t lap = drive({.session = session, .time = sectors[0] + sectors[1] + sectors[2]});
        for (std::int32_t i = 0; i < 3; ++i)
            ASSERT_TRUE(update_lap_sector(
                db, lap, {i, static_cast<std::int32_t>(sectors[static_cast<std::size_t>(i)] * 1000)}));
    }
    // Drives three laps whose best valid time is the given one. The 80 is faster but invalid: it
    // counts as a lap, not as a best.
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
    // Laps of 90, 91 and 92 deviate by 0.816 from a mean of 91, which is 0.897 %. The first
    // sector, 30 to 32, deviates by 2.634 %. The score takes the mean of the lap's value and that
    // of the worst sector, times 20, from 100, which leaves about 64.7.
    for (const double extra : {0.0, 1.0, 2.0}) drive_sectors(uneven, {30 + extra, 30, 30});
    drive_sectors(short_one, {30, 30, 30});

    const auto trend = get_consistency_trend(db, spa, porsche, 10, "acc").value();
    ASSERT_EQ(trend.size(), 2U);
    EXPECT_EQ(trend[0].session_id, uneven);
    EXPECT_NEAR(trend[0].lap_time_cv, 0.897, 0.001);
    EXPECT_NEAR(trend[0].overall_score, 100 - 20 * (0.897 + 2.634) / 2, 0.02);
    EXPECT_EQ(trend[0].valid_lap_count, 3);
    EXPECT_EQ(trend[1].overall_score, 100);
    // The limit is applied before short sessions are dropped, so asking for one finds the session
    // with a single lap and returns nothing.
    EXPECT_TRUE(get_consistency_trend(db, spa, porsche, 1, {})->empty()) << "the last one was too short";
    EXPECT_TRUE(get_consistency_trend(db, spa, porsche, 10, "lmu")->empty());
}

TEST_F(TrackCarHistory, the_way_through_the_pits_does_not_count_as_uneven) {
    const std::int64_t session = start({});
    for (int lap = 0; lap < 3; ++lap) drive_sectors(session, {30, 30, 30});
    for (const char* reason : {"pit_lap", "first_lap"}) {
        // A last sector of 75 would spoil the score, so 100 shows that these laps are left out.
        // The update marks the lap just driven, which has the highest id.
        drive_sectors(session, {30, 30, 75});
        ASSERT_TRUE(
            db.run("UPDATE laps SET excluded_from_coaching = 1, exclusion_reason = ?1 "
                   "WHERE lap_id = (SELECT MAX(lap_id) FROM laps)",
                   reason));
    }
    EXPECT_EQ(get_consistency_metrics(db, session).value().value().overall_score, 100);

    const std::int64_t without_sectors = start({});  // as in Forza
    // Without sectors the score rests on the lap times alone.
    for (int lap = 0; lap < 3; ++lap) drive({.session = without_sectors, .time = 90});
    EXPECT_EQ(get_consistency_metrics(db, without_sectors).value().value().overall_score, 100);
}

TEST_F(TrackCarHistory, rain_makes_no_driver_uneven) {
    const std::int64_t session = start({});
    // Three dry laps, one on which the weather turned, and four wet ones. Only the larger group is
    // judged, and the lap in between belongs to neither, so four times of 100 remain.
    for (int lap = 0; lap < 3; ++lap) drive({.session = session, .time = 90, .rain = 0});
    drive({.session = session, .time = 95, .rain = 2, .weather_turned = true});
    for (int lap = 0; lap < 4; ++lap) drive({.session = session, .time = 100, .rain = 2});
    const auto metrics = get_consistency_metrics(db, session).value().value();
    EXPECT_EQ(metrics.overall_score, 100);
    EXPECT_EQ(metrics.lap_times, std::vector(4, 100.0)) << "most of them were wet";
}

TEST_F(TrackCarHistory, each_layout_has_its_own) {
    const auto drive_on = [&](const char* layout, double time) {
        const std::int64_t session = start({});
        for (int lap = 0; lap < 3; ++lap) drive({.session = session, .time = time, .layout = layout});
        // EXPECT instead of ASSERT, because ASSERT returns nothing and this lambda has to return
        // an id. The layout serves as corner label, which gives each session a problem corner of
        // its own.
        EXPECT_TRUE(insert_coaching_tip(db, {.session_id = session,
                                             .category = "brake",
                                             .text = "Brake later",
                                             .corner_label = layout,
                                             .status = "played"}));
        return session;
    };
    const std::int64_t indy = drive_on("indy", 50), long_one = drive_on("gp", 90);
    const auto level = [](std::string_view) { return 2; };
    // Asks four queries for the same layout and expects them to agree on the number of sessions.
    // Each session has one tip on its own corner, so counting corners also counts sessions.
    const auto found_on = [&](std::optional<std::string_view> layout) {
        std::vector<std::int64_t> sessions;
        const auto found = get_sessions_for_track(db, spa, porsche, "acc", layout);
        for (const SessionInfo& each : found.value()) sessions.push_back(each.session_id);
        EXPECT_EQ(get_consistency_trend(db, spa, porsche, 10, "acc", layout)->size(), sessions.size());
        EXPECT_EQ(get_top_problem_corners(db, spa, porsche, 10, "acc", layout)->size(), sessions.size());
        const auto trends = get_coaching_tip_trends(db, spa, porsche, 10, "acc", level, layout).value();
        EXPECT_EQ(trends.empty() ? 0 : trends[0].per_session.size(), sessions.size());
        return sessions;
    };
    EXPECT_EQ(found_on("indy"), std::vector{indy});
    // No layout at all means every layout, while an empty one means only laps whose layout is not
    // known.
    EXPECT_EQ(found_on({}), (std::vector{long_one, indy}));
    EXPECT_TRUE(found_on("").empty()) << "none is known as a layout of its own";
}

TEST_F(TrackCarHistory, sums_up_a_car_on_a_track) {
    EXPECT_EQ(get_track_car_profile(db, spa, porsche, {})->first_session_date, std::nullopt);
    // The bests run 92, 91.5, 91.5, none, 92.3. Passing over the session without a lap, that is
    // one step better, one equal and one worse.
    const std::int64_t first = start_with_best(92), second = start_with_best(91.5);
    start_with_best(91.5);
    start({});  // without a lap
    start_with_best(92.3);
    for (const char* status : {"played", "played", "skipped", "queued", "rejected"})
        ASSERT_TRUE(insert_coaching_tip(db, {.session_id = first, .text = "Brake later", .status = status}));

    const TrackCarProfile profile = get_track_car_profile(db, spa, porsche, "acc").value();
    // Four sessions of three laps make 12, the invalid ones included. The best of 91.5 was driven
    // twice and belongs to the session that had it first.
    EXPECT_EQ(std::tuple(profile.total_sessions, profile.total_laps), std::tuple(5, 12));
    EXPECT_EQ(std::tuple(profile.improving_count, profile.worsening_count, profile.stable_count),
              std::tuple(1, 1, 1));
    EXPECT_EQ(std::tuple(profile.best_lap_time, profile.best_lap_session_id), std::tuple(91.5, second));
    // The rejected tip is not part of the total.
    EXPECT_EQ(std::tuple(profile.total_tips, profile.played_tips, profile.skipped_tips), std::tuple(4, 2, 1));
}

TEST_F(TrackCarHistory, counts_how_often_an_analysis_began_anew) {
    ASSERT_TRUE(record_analyzer_resets(db, {.reset = {"fuel", "brakes"}}));
    clock.advance(std::chrono::seconds(10));
    ASSERT_TRUE(record_analyzer_resets(db, {.reset = {"fuel"}, .skipped = {"brakes"}}));
    using Row = std::tuple<std::string, int, int, std::optional<int>, std::optional<int>>;
    // Times are read as seconds before now. The brakes were reset 10 seconds ago and skipped just
    // now, while fuel was reset twice and has no time of skipping at all.
    EXPECT_EQ((db.rows<std::string, int, int, std::optional<int>, std::optional<int>>(
                     "SELECT analyzer, reset_count, skipped_count, ?1 - last_reset_at, ?1 - last_skipped_at "
                     "FROM analyzer_resets ORDER BY analyzer",
                     db.now())
                   .value()),
              (std::vector<Row>{{"brakes", 1, 1, 10, 0}, {"fuel", 2, 0, 0, std::nullopt}}));
}

}
