/*
 * These tests damage chosen pages of a filled main file and check how much of it the next start
 * brings back. SetUp writes the rows and closes the store, root_of and child_of find a page by
 * reading SQLite's own structures, and overwrite destroys it and leaves the marker of a failed
 * statement. start then reopens the store and collects in told what was set aside and how much was
 * recovered. The samples file is not damaged, so joins with it show whether laps kept their ids.
 */
#include "database/recovery.h"

#include "database/old_file.h"
#include "database/open_at_start.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace database;

namespace {

// Offsets into the file are computed with this, so it has to equal the page size of the database,
// which is SQLite's default.
constexpr std::int64_t page_size = 4096;

// Two thousand laps, of which each has a frame of samples.
class Recovery : public testing::Test {
protected:
    void SetUp() override {
        const auto store = start();
        // Integer division spreads the laps over sessions: i = 19 gives session 1, i = 20 gives 2
        // and i = 2000 gives 101, hence the 101 sessions expected later. The long text makes the
        // table span many pages, so single ones can be lost.
        ASSERT_TRUE(store->write.lock()->run_script(R"sql(
            WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
                INSERT INTO laps (session_id, lap_number, lap_time, exclusion_reason)
                SELECT 1 + i / 20, i % 20, 100 + i / 1000.0, 'a text that fills the pages' FROM n;
            INSERT INTO sessions (track_name, car_name, started_at) SELECT DISTINCT 'spa', 'bmw_m4_gt3', session_id FROM laps;
            INSERT INTO user_goals VALUES ('spa', 'bmw_m4_gt3', 138.5, 1, '', 'acc');
            INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed) SELECT lap_id, 1, 1, 1 FROM laps;)sql"));
    }
    std::unique_ptr<Store> start() {
        // The list covers one start only. A test that needs the answers of an earlier start has to
        // look before it calls this again.
        told.clear();
        auto store = open_at_start({.folder = folder.path,
                                    .program = folder.program,
                                    .was_set_aside = [&](const SetAside& aside) { told.push_back(aside); }});
        EXPECT_TRUE(store) << store.error().text;
        return std::move(store).value();
    }
    std::int64_t root_of(const char* name) {
        return Connection::open(folder.files.main, {})
            .value()
            .row<std::int64_t>("SELECT rootpage FROM sqlite_schema WHERE name = ?1", name)
            .value();
    }
    // A page below that root, in the order of its rows
    std::int64_t child_of(std::int64_t root, int number) {
        // This reads an interior b-tree page by hand. After a 12-byte header come two-byte
        // pointers to the cells, and a cell begins with the four-byte number of its child page,
        // all big-endian. The root must therefore have children, and the number must be below its
        // count of cells; the rightmost child is kept in the header and is not reached.
        std::ifstream file(folder.files.main, std::ios::binary);
        const auto big_endian = [&](std::int64_t offset, int bytes) {
            file.seekg((root - 1) * page_size + offset);
            std::int64_t value = 0;
            while (bytes-- > 0) value = value * 256 + file.get();
            return value;
        };
        // Page 1 begins with the 100-byte file header, which moves the pointers but not the cell
        // offsets, as those count from the start of the page. Child 1 of page 1 is thus looked up
        // at 100 + 12 + 2 = 114.
        const int header = root == 1 ? 100 : 0;
        return big_endian(big_endian(header + 12 + 2 * number, 2), 4);
    }
    void overwrite(std::int64_t page) {
        std::fstream file(folder.files.main, std::ios::in | std::ios::out | std::ios::binary);
        // Four bytes at a time fill exactly one page in 1024 writes, and the neighbouring pages
        // stay as they were.
        for (file.seekp((page - 1) * page_size); file.tellp() < page * page_size;) file << "junk";
        std::ofstream{folder.files.main + ".suspect"};  // as left by the statement that met it
    }
    // Rows of the table that are there now
    template <class Value = std::int64_t>
    static Value ask(Store& store, const Sql& sql) {
        return store.write.lock()->row<Value>(sql).value();
    }

    StoreFolder folder;
    std::vector<SetAside> told;
};

TEST_F(Recovery, a_bad_page_of_an_index_costs_nothing) {
    // An index holds only what its table holds too, so it can be built anew without losing a row.
    overwrite(root_of("idx_laps_session"));
    const LogCapture log;
    const auto store = start();
    ASSERT_EQ(told.size(), 1U);  // the samples stay where they are
    EXPECT_EQ(told[0].recovered, Recovered::everything);
    EXPECT_TRUE(std::filesystem::exists(told[0].file));
    EXPECT_TRUE(log.has("Recovered 2000 rows of 'laps'")) << log.text();
    // The join reaches 2000 only if laps, sessions and samples all still fit together by id.
    EXPECT_EQ(ask(*store,
                  "SELECT COUNT(*) FROM laps JOIN sessions USING (session_id) JOIN samples.telemetry_samples "
                  "USING (lap_id)"),
              2000);
    EXPECT_EQ(ask<std::string>(*store, "PRAGMA integrity_check"), "ok");
    start();
    EXPECT_TRUE(told.empty());
}

TEST_F(Recovery, bad_pages_of_a_table_cost_the_rows_that_lie_there) {
    const std::int64_t root = root_of("laps");
    // The root stays whole, so the other children can still be found. The numbers cover the first
    // page, two adjacent ones and a single one, and the highest lap id survives because the last
    // page is not among them.
    for (const int number : {0, 5, 6, 11}) overwrite(child_of(root, number));
    const auto store = start();
    ASSERT_EQ(told.size(), 1U);
    EXPECT_EQ(told[0].recovered, Recovered::part);
    const auto left = ask(*store, "SELECT COUNT(*) FROM laps");
    EXPECT_GT(left, 1600);
    EXPECT_LT(left, 2000);
    EXPECT_EQ(ask(*store, "SELECT MAX(lap_id) FROM laps"), 2000);
    EXPECT_EQ(ask(*store, "SELECT COUNT(*) FROM sessions"), 101);
    EXPECT_EQ(ask<std::string>(*store, "PRAGMA integrity_check"), "ok");
}

TEST_F(Recovery, a_new_lap_never_inherits_the_samples_of_a_lost_one) {
    // With the root gone, no row of the table can be reached from it any more, but the samples
    // still carry the ids 1 to 2000.
    overwrite(root_of("laps"));
    const auto store = start();
    EXPECT_EQ(told.at(0).recovered, Recovered::part);
    EXPECT_EQ(ask(*store, "SELECT COUNT(*) FROM sessions"), 101);
    const auto lap = store->write.lock()->insert("INSERT INTO laps (session_id, lap_number) VALUES (1, 1)");
    // Counting from 1 again would give the new lap the samples of the old lap 1, so numbering has
    // to go on above the lost ids.
    EXPECT_GT(*lap, 2000);
}

TEST_F(Recovery, of_a_damaged_schema_the_tables_before_the_bad_page_come_back) {
    // Page 1 is the root of the schema table, and this is the second page below it. Tables
    // described on the page before it can still be found, among them laps.
    overwrite(child_of(1, 1));
    const auto store = start();
    EXPECT_EQ(told.at(0).recovered, Recovered::part);
    EXPECT_EQ(ask(*store, "SELECT COUNT(*) FROM laps"), 2000);
    EXPECT_EQ(ask<std::string>(*store, "PRAGMA integrity_check"), "ok");
}

TEST_F(Recovery, without_its_first_page_or_a_place_for_the_copy_an_empty_store_begins) {
    for (const char* damaged : {"idx_laps_session", "sqlite_schema"}) {
        if (std::string_view(damaged) == "sqlite_schema")
            overwrite(1);
        else {
            overwrite(root_of(damaged));
            // A directory that is not empty takes the name of the copy, so the copy cannot be
            // written there. The other case destroys the file header instead, which leaves nothing
            // to read from.
            std::filesystem::create_directories(folder.files.main + ".recovering/in_the_way");
        }
        const auto store = start();
        ASSERT_EQ(told.size(), 2U) << damaged;  // the samples have lost their laps
        EXPECT_EQ(told[0].recovered, Recovered::nothing);
        EXPECT_EQ(ask(*store, "SELECT COUNT(*) FROM laps"), 0);
    }
}

bool has_copy(const StoreFolder& folder) {
    return std::ranges::any_of(std::filesystem::directory_iterator(folder.path), [](const auto& file) {
        return file.path().filename().string().find(".recover") != std::string::npos;
    });
}

// What ends the program is thrown here. The clock is asked before the first table is copied.
TEST_F(Recovery, begins_again_at_the_next_start_when_the_program_was_closed_meanwhile) {
    // The type does not derive from std::exception, so a handler for those cannot swallow it on
    // the way out.
    struct Closed {};
    struct ClosesWhileCopying : Clock {
        const StoreFolder& folder;
        explicit ClosesWhileCopying(const StoreFolder& folder) : folder(folder) {}
        [[nodiscard]] Instant now() const override {
            // The clock works normally until a copy appears in the folder, so the start gets as
            // far as the recovery before it is cut off.
            if (has_copy(folder)) throw Closed();
            return folder.clock.now();
        }
        [[nodiscard]] WallTime wall_now() const override { return folder.clock.wall_now(); }
    };
    // Damages the index, lets a start be cut off by the given clock or listener, and then starts
    // normally. Whatever the moment, that second start must have all 2000 laps with their samples
    // and leave no copy behind. Its store closes on return, so the next call can damage the file
    // again.
    const auto is_closed = [&](const Clock& clock, const std::function<void(const SetAside&)>& hears) {
        overwrite(root_of("idx_laps_session"));
        Program program = folder.program;
        program.clock = &clock;
        EXPECT_THROW(static_cast<void>(
                         open_at_start({.folder = folder.path, .program = program, .was_set_aside = hears})),
                     Closed);
        const auto store = start();
        EXPECT_EQ(ask(*store, "SELECT COUNT(*) FROM laps JOIN samples.telemetry_samples USING (lap_id)"),
                  2000);
        EXPECT_FALSE(has_copy(folder));
    };
    is_closed(ClosesWhileCopying(folder), [](auto&) {});
    // Cut off while copying, the damaged file had not been set aside yet, so the second start does
    // that and reports it. Cut off by the listener below, the work was already done and the second
    // start has nothing to tell.
    EXPECT_EQ(told.size(), 1U);
    is_closed(folder.clock, [](auto&) { throw Closed(); });
    EXPECT_EQ(told.size(), 0U) << "it had been set aside already";
}

TEST_F(Recovery, an_old_file_is_brought_up_to_date_on_the_way) {
    // The old tables can only be created in a new file, and a leftover log could otherwise be
    // taken for part of it.
    for (const char* ending : {"", "-wal", "-shm"}) std::filesystem::remove(folder.files.main + ending);
    ASSERT_TRUE(old_file(folder, 1).run_script(R"sql(
        INSERT INTO sessions VALUES (7, 'Spa-Francorchamps', 'F1 23', 1);
        INSERT INTO laps (lap_id, session_id, lap_number, lap_time) VALUES (40, 7, 1, 138.5);
        INSERT INTO user_goals VALUES ('Nürburgring', 'Mercedes-AMG GT3', 118.0, 100))sql"));
    overwrite(root_of("idx_laps_session"));
    const auto store = start();
    EXPECT_EQ(told.at(0).recovered, Recovered::everything);
    // The three values are joined without a separator: track spa, game f1 and lap 40 give
    // "spaf140". The rows were thus both recovered and upgraded, with the lap id unchanged.
    EXPECT_EQ(ask<std::string>(
                  *store, "SELECT track_name || game || lap_id FROM sessions JOIN laps USING (session_id)"),
              "spaf140");
    EXPECT_EQ(ask<std::string>(*store, "SELECT track_name FROM user_goals"), "nurburgring");
}

}
