/*
 * These tests cover the connection rather than the tables: the game it assumes, its write-ahead
 * log, its read-only form, locks held by a second connection, and deletion of many laps. Where two
 * connections matter, both open the same files, and scopes decide when one lets go.
 */
#include "database/database.h"

#include "database/store.h"

using namespace database;

namespace {

class DatabaseTest : public StoreTest {};

TEST_F(DatabaseTest, the_last_game_is_that_of_the_session_then_the_chosen_one_then_the_newest) {
    EXPECT_EQ(db.last_game(), std::nullopt);
    ASSERT_TRUE(db.run_script(R"sql(
        INSERT INTO sessions (track_name, car_name, started_at, game)
            VALUES ('spa', 'a', 1, 'acc'), ('spa', 'a', 2, 'lmu'), ('spa', 'a', 3, NULL))sql"));
    // The newest session has no game and is passed over, so the one before it decides.
    EXPECT_EQ(db.last_game(), "lmu");
    // "ams2" is chosen anew in each round, to show that an unknown name clears the earlier choice
    // instead of leaving it in force.
    for (const auto* unknown : {"ACC", ""}) {
        db.set_active_game("ams2");
        EXPECT_EQ(db.last_game(), "ams2");
        db.set_active_game(unknown);
        EXPECT_EQ(db.last_game(), "lmu");
    }
    db.session_game = "f1";
    EXPECT_EQ(db.last_game(), "f1");
}

TEST_F(DatabaseTest, a_reader_that_closes_does_not_hold_up_the_loop_with_the_log) {
    ASSERT_TRUE(db.insert("INSERT INTO laps (session_id, lap_number) VALUES (1, 1)"));
    // The reader is a temporary and closes at the end of this statement, before the size of the
    // log is read.
    ASSERT_TRUE(
        Database::open_read_only(folder.files, folder.program)->row<int>("SELECT COUNT(*) FROM laps"));
    EXPECT_GT(std::filesystem::file_size(folder.files.main + "-wal"), 0);
}

TEST_F(DatabaseTest, nothing_is_written_through_the_handle_that_reads) {
    Database reader = Database::open_read_only(folder.files, folder.program).value();
    ASSERT_TRUE(reader.attach_samples());
    EXPECT_EQ(reader.run("INSERT INTO tracks (name, display_name, length) VALUES ('a', 'A', 1)").error().code,
              code::read_only);
    EXPECT_EQ(reader.run("DELETE FROM samples.opponent_meta").error().code, code::read_only);
    EXPECT_EQ(reader.row<int>("SELECT COUNT(*) FROM tracks").value(), 0);
}

TEST_F(DatabaseTest, knows_whether_a_change_would_wait_and_does_not_mind_upkeep_of_the_samples) {
    Database upkeep = Database::open_for_maintenance(folder.files, folder.program).value();
    {
        const auto pruning = upkeep.begin().value();
        ASSERT_TRUE(upkeep.run("DELETE FROM samples.opponent_meta"));
        EXPECT_FALSE(db.is_held_elsewhere());
        // A DELETE takes the write lock of the main file even if no row matches; the one on the
        // samples did not touch that lock.
        ASSERT_TRUE(upkeep.run("DELETE FROM main.laps"));
        EXPECT_TRUE(db.is_held_elsewhere());
    }
    // The transaction ended with the block that owned it.
    EXPECT_FALSE(db.is_held_elsewhere());
    EXPECT_TRUE(db.begin_writing()) << "nothing is left of the question";
}

TEST_F(DatabaseTest, many_laps_are_deleted_in_pieces) {
    std::vector<std::int64_t> ids;
    while (ids.size() < 1001)
        ids.push_back(db.insert("INSERT INTO laps (session_id, lap_number) VALUES (1, 1)").value());
    // Its id is not in the list, so this lap must be the one that remains.
    ASSERT_TRUE(db.insert("INSERT INTO laps (session_id, lap_number) VALUES (2, 1)"));
    EXPECT_EQ(delete_by_lap_ids(db, "laps", ids).value(), 1001);
    EXPECT_EQ(delete_by_lap_ids(db, "laps", {}).value(), 0);
    EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM laps").value(), 1);
}

}
