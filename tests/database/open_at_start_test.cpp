/*
 * These tests start the store on real files in a folder and look at what a start leaves behind:
 * rows, log lines and files that were set aside. A test first brings the folder into some state by
 * recording laps, swapping files, damaging bytes or holding a lock, then calls open_at_start and
 * inspects the result. The main file holds sessions and laps, the samples file is attached beside
 * it, and the two are linked by lap id, so a start has to judge them together. Stores are mostly
 * temporaries or locals of a helper, which closes them before the files are touched.
 */
#include "database/open_at_start.h"

#include "database/store.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

using namespace database;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

namespace {

namespace fs = std::filesystem;

// The file is read as binary so that contents compare byte for byte. A file that cannot be opened
// gives an empty string.
std::string contents(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

class OpenAtStart : public testing::Test {
protected:
    auto start() {
        return open_at_start({.folder = folder.path,
                              .selected_game = "acc",
                              .program = folder.program,
                              .program_started = folder.clock.now()});
    }
    // Everything that was set aside, by its ending
    std::map<std::string, std::string> set_aside() {
        // Directory order is unspecified. The map sorts by file name, which lets tests list the
        // main file before the samples file. A log that was moved along has its own entry, ending
        // in -wal.
        std::map<std::string, std::string> files;
        for (const auto& entry : fs::directory_iterator(folder.path))
            if (const std::string name = entry.path().filename().string();
                name.find(".corrupt.") != std::string::npos)
                files[name] = contents(entry);
        return files;
    }

    StoreFolder folder;
};

TEST_F(OpenAtStart, a_new_folder_gets_its_files_and_a_second_start_repairs_nothing) {
    {
        // The inner scope closes this store before the second start.
        const auto store = start().value();
        EXPECT_EQ(store->read.lock()->last_game(), "acc");
        // On an empty table this deletes nothing. It succeeds only if the samples file is attached
        // and has its table.
        EXPECT_TRUE(store->write.lock()->run("DELETE FROM samples.telemetry_samples"));
        // The repairs are recorded even though there was nothing to mend. With the keys in place,
        // the second start below logs no repair at all.
        EXPECT_THAT(
            store->read.lock()->rows<std::string>("SELECT repair_key FROM data_repairs ORDER BY 1").value(),
            ElementsAre("cvx_3703_sector_times", "cvx_4026_pb_sectors", "cvx_4080_pb_sector_restore",
                        "lum2_59_world_positions"));
        EXPECT_EQ(store->read.lock()->row<std::string>("SELECT detail FROM data_repairs LIMIT 1").value(),
                  "no broken laps");
    }
    const LogCapture log;
    ASSERT_TRUE(start());
    EXPECT_TRUE(log.has("tagged 0 open lap rows")) << log.text();
    EXPECT_FALSE(log.has("repair")) << log.text();
}

TEST_F(OpenAtStart, the_lap_of_a_program_that_was_killed_is_abandoned) {
    // The temporary store closes with this lap still open, which looks the same as a program that
    // was killed while driving.
    ASSERT_TRUE(
        start().value()->write.lock()->run("INSERT INTO laps (session_id, lap_number) VALUES (1, 4)"));
    const LogCapture log;
    // Reason and validity are joined into one text, so "abandoned0" means abandoned and invalid.
    // The first start tags the lap and the second finds none left, without changing the row.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(start()
                      .value()
                      ->read.lock()
                      ->row<std::string>("SELECT exclusion_reason || is_valid FROM laps")
                      .value(),
                  "abandoned0");
    EXPECT_TRUE(log.has("tagged 1 open lap rows"));
    EXPECT_TRUE(log.has("tagged 0 open lap rows"));
}

TEST_F(OpenAtStart, an_evening_with_the_clock_ahead_is_not_the_newest_for_a_year) {
    // One bound time serves three rows: two in the past and one 31536000 seconds, or 365 days,
    // ahead. The start an hour later has to pull the last one back to its own time, or it would
    // stay the newest session for a year.
    ASSERT_TRUE(start().value()->write.lock()->run(
        {"INSERT INTO sessions (track_name, car_name, started_at)",
         "VALUES ('spa', 'a', ?1 - 200000), ('spa', 'a', ?1 - 100000), ('spa', 'a', ?1 + 31536000)"},
        std::chrono::system_clock::to_time_t(folder.clock.wall_now())));
    folder.clock.advance(std::chrono::hours(1));
    const auto store = start().value();
    const auto db = store->read.lock();
    EXPECT_EQ(db->row<std::int64_t>("SELECT MAX(started_at) FROM sessions").value(), db->now());
}

// Its id, after a start of the program
std::int64_t record_a_lap(const StoreFolder& folder) {
    // This is a full start of its own, with what that does to the files. The lock is declared
    // after the store and so is released before the store closes.
    const auto store = open_at_start({.folder = folder.path, .program = folder.program}).value();
    const auto db = store->write.lock();
    const auto lap = db->insert("INSERT INTO laps (session_id, lap_number) VALUES (1, 1)").value();
    EXPECT_TRUE(db->run(
        "INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed) VALUES (?1, 1, 1, 1)",
        lap));
    return lap;
}

std::vector<std::int64_t> laps_with_samples(const StoreFolder& folder) {
    const auto store = open_at_start({.folder = folder.path, .program = folder.program}).value();
    return store->read.lock()
        ->rows<std::int64_t>("SELECT lap_id FROM samples.telemetry_samples ORDER BY 1")
        .value();
}

TEST_F(OpenAtStart, laps_from_another_computer_do_not_wear_the_samples_that_are_here) {
    const StoreFolder other;
    // Both folders now have a lap 1 with a sample. After the rename the ids still match although
    // the laps are different ones, so comparing ids alone would join the wrong samples.
    record_a_lap(folder);
    record_a_lap(other);
    fs::rename(other.files.main, folder.files.main);
    // Reading the samples opens the store first, and it is this start that sets the foreign file
    // aside.
    EXPECT_THAT(laps_with_samples(folder), testing::IsEmpty());
    EXPECT_THAT(set_aside(), ElementsAre(Pair(HasSubstr("telemetry.db.corrupt."), testing::_)));
    EXPECT_EQ(record_a_lap(folder), 2);
    EXPECT_THAT(laps_with_samples(folder), ElementsAre(2));
}

TEST_F(OpenAtStart, an_older_copy_of_the_laps_keeps_its_samples_and_its_next_lap_gets_no_others) {
    record_a_lap(folder);
    fs::copy_file(folder.files.main, folder.path / "copy");
    record_a_lap(folder);
    fs::rename(folder.path / "copy", folder.files.main);
    // The copy knows only lap 1, but samples exist for 1 and 2. Going on from the laps alone would
    // reuse id 2 and give the new lap old samples, so it must become 3.
    EXPECT_EQ(record_a_lap(folder), 3);
    EXPECT_THAT(laps_with_samples(folder), ElementsAre(1, 2, 3));
}

TEST_F(OpenAtStart, samples_stay_when_a_file_comes_from_a_version_that_did_not_number_them) {
    record_a_lap(folder);
    for (const auto& unnumbered : {std::vector{folder.files.main, folder.files.samples},
                                   {folder.files.main},
                                   {folder.files.samples}}) {
        for (const std::string& file : unnumbered)
            ASSERT_TRUE(Connection::open(file, std::chrono::seconds(1))
                            ->run_script("PRAGMA application_id = 0; PRAGMA wal_checkpoint(TRUNCATE)"));
        // The second start meets whatever the first one wrote into the files and must not take
        // them for strangers.
        for (int starts = 0; starts < 2; ++starts) EXPECT_THAT(laps_with_samples(folder), ElementsAre(1));
    }
}

TEST_F(OpenAtStart, what_is_not_a_database_is_set_aside_and_kept) {
    std::ofstream(folder.files.main) << "hello";
    std::ofstream(folder.files.samples) << "samples";
    ASSERT_TRUE(start());
    EXPECT_THAT(set_aside(), ElementsAre(Pair("corvex_lumora.db.corrupt.1773480605", "hello"),
                                         Pair("telemetry.db.corrupt.1773480605", "samples")));
}

TEST_F(OpenAtStart, a_damaged_file_takes_its_newest_rows_with_it) {
    {
        auto writer =
            Connection::open(folder.files.main, std::chrono::seconds(1)).value();  // and leaves its log
        // The order matters: the checkpoint puts the table into the main file and empties the log,
        // so the row inserted afterwards is only in the log.
        ASSERT_TRUE(
            writer.run_script("PRAGMA journal_mode=WAL; CREATE TABLE laps (note TEXT); PRAGMA "
                              "wal_checkpoint(TRUNCATE);INSERT INTO laps VALUES ('the newest row')"));
    }
    std::ofstream(folder.files.main) << std::string(4096, 'x');
    // This name is already taken. The start has to go on to the next number and leave the earlier
    // file untouched.
    std::ofstream(folder.files.main + ".corrupt.1773480605") << "of an earlier accident";
    const auto store = start();
    ASSERT_TRUE(store) << store.error().text;
    const auto aside = set_aside();
    EXPECT_EQ(aside.at("corvex_lumora.db.corrupt.1773480605"), "of an earlier accident");
    EXPECT_EQ(aside.at("corvex_lumora.db.corrupt.1773480606"), std::string(4096, 'x'));
    // SQLite finds a log by the name of its database plus -wal, so the log has to move under the
    // same new name to stay usable.
    EXPECT_THAT(aside.at("corvex_lumora.db.corrupt.1773480606-wal"), HasSubstr("the newest row"));
}

TEST_F(OpenAtStart, a_bad_page_that_a_statement_met_sets_only_its_own_file_aside) {
    const struct {
        std::string file;
        const char* schema;
        const char* table;
    } cases[] = {{folder.files.samples, "samples", "telemetry_samples"},
                 {folder.files.main, "main", "user_goals"}};
    for (const auto& [file, schema, table] : cases) {
        const auto page = (*start())->write.lock()->row<std::int64_t>(
            Sql::assembled(fmt::format("SELECT rootpage FROM {}.sqlite_schema WHERE name = ?1", schema)),
            table);
        // Pages count from 1, so page 5 begins at byte 16384. Opening for both reading and writing
        // keeps the rest of the file.
        std::fstream(file, std::ios::in | std::ios::out).seekp((*page - 1) * 4096) << "garbage";
        // The start itself succeeds, as it does not meet the bad page. It is this failing SELECT
        // that makes the next start set the file aside.
        EXPECT_FALSE(
            (*start())->read.lock()->run(Sql::assembled(fmt::format("SELECT * FROM {}.{}", schema, table))));

        std::vector<std::string> told;
        const auto store = open_at_start(
            {.folder = folder.path, .program = folder.program, .was_set_aside = [&](const SetAside& aside) {
                 told.push_back(aside.file);
             }});
        ASSERT_EQ(told.size(), 1U) << table;
        EXPECT_THAT(told.front(), testing::StartsWith(file + ".corrupt."));
        EXPECT_TRUE(
            (*store)->read.lock()->run(Sql::assembled(fmt::format("SELECT * FROM {}.{}", schema, table))));
    }
}

void expect_refused_while_held(const StoreFolder& folder, const std::string& file, const Sql& hold) {
    ASSERT_TRUE(Database::open(folder.files, folder.program));
    ASSERT_TRUE(Database::open_samples(folder.files, folder.program));
    auto other = Connection::open(file, std::chrono::seconds(1)).value();
    ASSERT_TRUE(other.run_script(hold));
    // The bytes are read after the lock is taken, so what the hold itself writes is not mistaken
    // for a change by the refused start.
    const std::string before = contents(file);
    const auto refused = open_at_start({.folder = folder.path, .program = folder.program});
    ASSERT_FALSE(refused);
    EXPECT_THAT(refused.error().text, HasSubstr("the database is locked by another process"));
    EXPECT_EQ(contents(file), before);
}

TEST_F(OpenAtStart, a_file_that_another_program_holds_is_left_alone) {
    const StoreFolder second;  // both at once, since the program waits five seconds for each
    // The thread is declared after its folder and is therefore joined before that folder goes
    // away, even if the other check fails.
    const std::jthread samples([&] {
        expect_refused_while_held(
            second, second.files.samples,
            "PRAGMA locking_mode=EXCLUSIVE; BEGIN IMMEDIATE; CREATE TABLE x (y); COMMIT");
    });
    expect_refused_while_held(folder, folder.files.main, "BEGIN IMMEDIATE");
}

}
