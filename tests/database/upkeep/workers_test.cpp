/*
 * Tries the background work on a store in a folder: folding write-ahead logs into the database
 * files, cleaning up samples, and starting and ending the workers. The cleaner learns through
 * callbacks which settings hold and whether somebody is driving, and log lines show what the
 * workers have done.
 */
#include "database/upkeep/workers.h"

#include "database/store.h"

using namespace database;

namespace {

class Upkeep : public testing::Test {
protected:
    // Declared before store, which is opened in it and has to be closed before the folder goes.
    StoreFolder folder;
    std::unique_ptr<Store> store =
        open_at_start(
            {.folder = folder.path, .program = folder.program, .program_started = folder.clock.now()})
            .value();

    void store_an_old_sample() const {
        // started_at 1 is one second after the start of 1970, so the session is past a retention
        // counted in days.
        ASSERT_TRUE(store->write.lock()->run_script(
            R"sql(
            INSERT INTO sessions (track_name, car_name, started_at) VALUES ('a', 'b', 1);
            INSERT INTO laps (session_id, lap_number) VALUES (1, 1);
            INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed) VALUES (1, 1, 1, 1))sql"));
    }
};

TEST_F(Upkeep, logs_are_folded_into_their_files_and_nobody_waits_while_driving) {
    const auto log_sizes = [&] {
        return std::filesystem::file_size(folder.files.main + "-wal")
               + std::filesystem::file_size(folder.files.samples + "-wal");
    };
    const auto write = [&] {
        ASSERT_TRUE(store->write.lock()->run(
            "INSERT INTO sessions (track_name, car_name, started_at) VALUES ('a', 'b', 1)"));
        ASSERT_TRUE(store->samples.lock()->run(
            "INSERT INTO opponent_meta VALUES (1, (SELECT COUNT(*) FROM opponent_meta), NULL, NULL, NULL)"));
    };
    Database own = Database::open_for_maintenance(folder.files, folder.program).value();
    write();
    EXPECT_GT(log_sizes(), 0);
    ASSERT_TRUE(checkpoint(own, false));
    EXPECT_EQ(log_sizes(), 0);

    write();
    // Held until the end of the test, so that the checkpoint meets an open write. With true it
    // still reports success and does not wait for the writer.
    const auto writing = store->write.lock()->begin_writing();
    EXPECT_TRUE(checkpoint(own, true));
}

TEST_F(Upkeep, samples_are_cleaned_up_beside_the_handle_that_writes) {
    store_an_old_sample();
    const LogCapture log;
    const settings::DatabaseConfig settings{.telemetry_keep_sessions = 0};
    std::stop_source program;
    std::atomic<int> looks = 0;  // somebody drives at first, and then no more
    std::jthread cleaner([&] {
        clean_up_samples(
            program.get_token(), *store, [&] { return settings; }, [&] { return ++looks < 5; },
            std::chrono::milliseconds(1));
    });
    while (!log.has("full VACUUM done")) std::this_thread::yield();
    program.request_stop();
    cleaner.join();
    EXPECT_TRUE(log.has("Sample cleanup complete: deleted 1 telemetry samples")) << log.text();
    EXPECT_GT(looks, 5);
}

TEST_F(Upkeep, samples_stay_when_that_was_chosen_after_the_start) {
    store_an_old_sample();
    settings::DatabaseConfig settings{.telemetry_keep_sessions = 0, .telemetry_size_cap_enabled = false};
    int looks = 0;
    const auto chooses_while_driving = [&] {
        // Changed while somebody drives, so the cleaner must look at the settings again once
        // driving is over. With 0 days samples are kept.
        if (++looks == 3) settings.telemetry_retention_days = 0;
        return looks < 5;
    };
    // An empty stop token can never be stopped, so the call has to return by itself.
    clean_up_samples(
        {}, *store, [&] { return settings; }, chooses_while_driving, std::chrono::milliseconds(1));
    EXPECT_EQ(store->read.lock()->row<int>("SELECT COUNT(*) FROM samples.telemetry_samples"), 1);
}

TEST_F(Upkeep, the_workers_end_at_once_with_the_program) {
    const LogCapture log;
    // Clearing the returned container ends the workers, so both log lines must be there when
    // clear() returns.
    start_upkeep(
        *store, [] { return settings::DatabaseConfig(); }, [] { return false; })
        .clear();
    EXPECT_TRUE(log.has("read-path warmup complete"));
    EXPECT_TRUE(log.has("[WAL] Checkpoint thread shutting down"));
}

}
