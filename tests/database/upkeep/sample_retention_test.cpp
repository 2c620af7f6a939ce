/*
 * Fills the samples tables with laps of known age and size and checks the ways to shrink them:
 * deletion by age, pruning to a budget in bytes, and giving freed pages back. Samples go while the
 * rows in laps stay. Laps are numbered in the order of the drive() calls, so the expected ids tell
 * which were spared.
 */
#include "database/upkeep/sample_retention.h"

#include "database/store.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

using namespace database;
using testing::ElementsAre;

namespace {

class SampleRetention : public StoreTest {
protected:
    // A session of one lap with so many frames, each with 20 opponents.
    void drive(int day, int frames, double lap_time = 100) {
        const auto session =
            db.insert("INSERT INTO sessions (track_name, car_name, started_at) VALUES ('spa', 'a', ?1)",
                      db.now() - day * 86'400)
                .value();
        const auto lap =
            db.insert(
                  "INSERT INTO laps (session_id, lap_number, lap_time, completed_at) VALUES (?1, 1, ?2, 1)",
                  session, lap_time)
                .value();
        // The recursive query counts from 1 to the number of frames, so one statement writes a
        // whole lap. It yields one row even for zero frames.
        EXPECT_TRUE(db.run(
            {"WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?2)",
             "INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed, brake, throttle)",
             "SELECT ?1, i + 0.1, i, 180.5, 0.25, 0.75 FROM n"},
            lap, frames));
        EXPECT_TRUE(
            db.run({"WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?2 * 20)",
                    "INSERT INTO samples.opponent_samples (lap_id, timestamp, opponent_id, spline,",
                    "world_x, world_y, world_z, heading, speed)",
                    "SELECT ?1, i + 0.1, i % 20, 0.1, 1.5, 2.5, 3.5, 0.1, 180.1 FROM n"},
                   lap, frames));
    }
    std::vector<std::int64_t> laps_with_samples() {
        return db.rows<std::int64_t>("SELECT DISTINCT lap_id FROM samples.telemetry_samples ORDER BY 1")
            .value();
    }
};

TEST_F(SampleRetention, old_samples_go_but_bests_keep_theirs) {
    // Laps 1 and 2 are past the 30 days: 2 times 10 frames, and 20 opponents in each make 400. Lap
    // 4 is older still but holds the personal best.
    for (const int day : {40, 31, 29}) drive(day, 10);
    drive(50, 10, 99);  // the fastest lap
    ASSERT_TRUE(
        db.run("INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at) VALUES "
               "('spa', 'a', 99, 4, 1)"));
    // Without a number of days nothing is too old.
    EXPECT_EQ(cleanup_old_samples(db, {})->telemetry_samples_deleted, 0);
    const auto done = cleanup_old_samples(db, {.days = 30}).value();
    EXPECT_EQ(done.telemetry_samples_deleted, 20);
    EXPECT_EQ(done.opponent_samples_deleted, 400);
    EXPECT_THAT(laps_with_samples(), ElementsAre(3, 4));
    EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM laps").value(), 4);
}

TEST_F(SampleRetention, the_last_sessions_keep_theirs_after_long_holidays) {
    // Laps 1 to 25 alternate with sessions without a lap. Those must not use up the 20 places:
    // counted by id, the last 20 sessions would hold just ten laps.
    for (int session = 0; session < 25; ++session) {
        drive(40, 1);
        ASSERT_TRUE(  // in this one he only sat in the garage
            db.run("INSERT INTO sessions (track_name, car_name, started_at) VALUES ('spa', 'a', 1)"));
    }
    ASSERT_TRUE(cleanup_old_samples(db, {.days = 30, .keep_sessions = 20}));
    const auto kept = laps_with_samples();
    EXPECT_EQ(kept.size(), 20U);
    EXPECT_EQ(kept.front(), 6);
}

TEST_F(SampleRetention, a_clean_up_that_is_interrupted_has_made_progress) {
    for (int days = 44; days > 40; --days) drive(days, 10);
    int laps = 0;
    // The callback says stop when asked for the third time. Two of the four laps are gone by then
    // and stay deleted, although the call returns an error.
    EXPECT_EQ(cleanup_old_samples(db, {.days = 30}, [&] { return ++laps > 2; }).error().code,
              code::interrupted);
    EXPECT_EQ(laps_with_samples().size(), 2U);
}

TEST_F(SampleRetention, the_budget_takes_whole_laps_from_the_oldest_and_no_more_than_it_needs) {
    for (int lap = 10; lap > 0; --lap) drive(lap, 200);
    const std::int64_t full = measure_samples(db)->used();
    const std::int64_t one_lap = full / 10;
    const std::int64_t budget = full / 2;
    // Pruning goes down to nine tenths of the budget, here 45 % of the full size. Five laps of ten
    // would be 50 %, so four remain. The 1200 deleted samples are six laps of 200 frames;
    // opponents are not in that figure.
    const auto done = prune_samples_to_budget(db, {.bytes = budget, .keep_pb_laps = false}).value();
    const std::int64_t used = measure_samples(db)->used();
    EXPECT_LE(used, budget / 10 * 9);
    EXPECT_GT(used, budget / 10 * 9 - one_lap);
    EXPECT_THAT(laps_with_samples(), ElementsAre(7, 8, 9, 10));
    EXPECT_EQ(done.samples_deleted, 1200);
    EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM laps").value(), 10);

    EXPECT_EQ(prune_samples_to_budget(db, {.bytes = budget})->samples_deleted, 0)
        << "it is under its budget now";
    EXPECT_EQ(prune_samples_to_budget(db, {.bytes = 0})->samples_deleted, 0) << "no limit";
}

TEST_F(SampleRetention, the_budget_spares_new_sessions_and_pinned_laps) {
    for (int lap = 4; lap > 0; --lap) drive(lap, 50);
    ASSERT_TRUE(db.run("UPDATE laps SET pinned = 1 WHERE lap_id = 1"));
    // One byte cannot be reached, so what is not protected goes: lap 1 is pinned and lap 4 belongs
    // to the newest session.
    ASSERT_TRUE(prune_samples_to_budget(db, {.bytes = 1, .keep_sessions = 1, .keep_pb_laps = false}));
    EXPECT_THAT(laps_with_samples(), ElementsAre(1, 4));
    const LogCapture log;
    // Being over budget with nothing left to prune is a success with a log line, not an error.
    ASSERT_TRUE(prune_samples_to_budget(db, {.bytes = 1, .keep_sessions = 1, .keep_pb_laps = false}));
    EXPECT_TRUE(log.has("no prunable laps (all protected)"));
}

TEST_F(SampleRetention, a_vacuum_gives_the_space_back_and_gives_way_to_a_session) {
    for (int lap = 3; lap > 0; --lap) drive(lap, 1000);
    ASSERT_TRUE(db.run("DELETE FROM samples.opponent_samples WHERE lap_id < 3"));
    Database own = Database::open_for_maintenance(folder.files, folder.program).value();
    const std::int64_t before = measure_samples(own)->file;
    EXPECT_EQ(vacuum_samples_if_needed(own, [] { return true; }).value(), 0)
        << "nobody waits for it while driving";

    // Interrupts from the moment at which the vacuum starts.
    std::atomic<bool> vacuum_starts = false;
    std::atomic<bool> vacuum_ended = false;
    // Keeps interrupting, because an interrupt that comes while no statement runs has no effect in
    // SQLite.
    std::jthread session([&, stop = own.interrupter()] {
        vacuum_starts.wait(false);
        while (!vacuum_ended) stop.interrupt();
    });
    const LogCapture log;
    // Being asked is the sign that the vacuum is about to start; the answer false lets it go ahead
    // into the interrupts.
    const auto interrupted = vacuum_samples_if_needed(own, [&] {
        vacuum_starts = true;
        vacuum_starts.notify_all();
        return false;
    });
    // Set before join(), which would otherwise wait forever. Both come before the next vacuum,
    // which would be interrupted too.
    vacuum_ended = true;
    session.join();
    EXPECT_EQ(interrupted.value(), 0);
    EXPECT_TRUE(log.has("full VACUUM interrupted by a session start")) << log.text();
    EXPECT_EQ(measure_samples(own)->file, before);

    // The opponents of two laps in three were deleted, hence more than a third of the file.
    EXPECT_GT(vacuum_samples_if_needed(own, [] { return false; }).value(), before / 3);
    EXPECT_EQ(measure_samples(own)->free, 0);
    ASSERT_TRUE(db.run("DELETE FROM samples.telemetry_samples WHERE lap_id = 1"));
    const std::int64_t free = measure_samples(own)->free;
    EXPECT_GT(free, 0);
    EXPECT_TRUE(incremental_vacuum_samples(own, 1));
    // One page was asked for, and a page here is 4096 bytes.
    EXPECT_EQ(measure_samples(own)->free, free - 4096);
}

}
