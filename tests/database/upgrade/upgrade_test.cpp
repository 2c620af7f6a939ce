/*
 * Puts database files into an older, broken or newer state, opens them with Database::open and
 * checks the tables, rows, version and log that come out. A StoreFolder gives each test its own
 * folder; old_file or a first open makes the file, a script shapes it, and the next open on the
 * same folder does the work under test. One parameterized test takes its rows from a table of
 * cases. The tests after it cover starts that fail, files of a later version and gaps that are
 * filled at a start.
 */
#include "database/old_file.h"
#include "database/schema.h"
#include "database/store.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

using namespace database;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

namespace {

using Texts = std::vector<std::string>;

// The query must give a single text column, so callers join their columns with ||. In SQL that
// yields NULL as soon as one part is NULL, which is why the queries wrap columns that may be empty
// in IFNULL. Joining also turns numbers into text: a REAL of 140 reads as "140.0", and the
// expected answers are spelled that way.
Texts texts(Connection& db, std::string_view query) {
    return db.rows<std::string>(Sql::assembled(query)).value();
}

Database open(const StoreFolder& folder) {
    auto db = Database::open(folder.files, folder.program);
    // An ASSERT returns from its function without a value, so it can't stand in a helper that
    // returns a Database. The error text is read only when the expectation fails, so a result that
    // holds a database is never asked for its error.
    EXPECT_TRUE(db) << db.error().text;
    return std::move(db).value();
}

class NewFile : public StoreTest {};

TEST_F(NewFile, has_every_table_and_a_second_start_changes_nothing) {
    EXPECT_EQ(db.row<int>("PRAGMA user_version").value(), current_version);
    // The name filter leaves out tables that SQLite makes for itself, such as sqlite_sequence for
    // AUTOINCREMENT. Without a schema name, sqlite_master is that of the main file, so the
    // attached samples don't count among the 40. Whoever adds a table has to raise the number.
    constexpr Sql tables =
        "SELECT COUNT(*) FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'";
    EXPECT_EQ(db.row<int>(tables).value(), 40);
    EXPECT_EQ(samples.row<int>(tables).value(), 3);
    // Indexes that SQLite makes for a UNIQUE or PRIMARY KEY constraint have no SQL of their own.
    // The condition drops them and counts those made by CREATE INDEX.
    EXPECT_EQ(samples.row<int>("SELECT COUNT(*) FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL")
                  .value(),
              2);

    // SQLite changes data_version when another connection has committed to the file, not for
    // writes of the connection that asks. So both readings must come from `db`, and the start
    // under test must use a second connection.
    const auto changes = db.row<int>("PRAGMA data_version").value();
    // Made only after the fixture has opened both files, so what the first start logs can't be
    // taken for the second's.
    const LogCapture log;
    const Database second = open(folder);
    EXPECT_EQ(db.row<int>("PRAGMA data_version").value(), changes) << "nothing was written";
    EXPECT_THAT(log.text(), IsEmpty());
}

// ---- both roads lead to the same tables -------------------------------------------------------------------

Texts columns(Connection& db) {
    // One line for each column: table and name, type, NOT NULL, part of the primary key, default.
    // The lines are sorted by their text and not by position, because ALTER TABLE puts a new
    // column last while a new file may have it in the middle. The key's position is reduced to 0
    // or 1, so a different order of key columns doesn't show here but in indexes().
    return texts(db,
                 "SELECT t.name || '.' || c.name || ' ' || c.type || ' ' || c.\"notnull\" || ' ' || (c.pk > "
                 "0) || ' ' || IFNULL(c.dflt_value, '') FROM sqlite_master t, pragma_table_info(t.name) c "
                 "WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite%' ORDER BY 1");
}
Texts indexes(Connection& db) {
    // An index made by CREATE INDEX is compared by its whole SQL, its name included. One that
    // belongs to a constraint has NULL there, so its column names, joined by commas, stand in. The
    // origin tells the kinds apart: c, u or pk.
    return texts(
        db,
        "SELECT t.name || ' ' || i.\"unique\" || ' ' || i.origin || ' ' || IFNULL((SELECT sql FROM "
        "sqlite_master WHERE name = i.name), (SELECT group_concat(name) FROM pragma_index_info(i.name))) "
        "FROM sqlite_master t, pragma_index_list(t.name) i WHERE t.type = 'table' ORDER BY 1");
}

TEST(Upgrade, the_oldest_file_ends_with_the_tables_of_a_new_one) {
    const StoreFolder old_folder;
    const StoreFolder new_folder;
    // Version 0 is where the longest chain of steps begins. The returned connection isn't kept,
    // since this test needs no rows, only the tables.
    old_file(old_folder, 0);
    Database old_db = open(old_folder);
    Database new_db = open(new_folder);
    Texts expected = columns(new_db);
    // The old file has this column and a new one doesn't, so it is added to what is expected. Its
    // name holds both kinds of quotes: a step that copies a table by its column names fails on it
    // unless it escapes them. The line ends in a space because the default after it is empty.
    expected.emplace_back("tire_pressure_references.what's \"new\" TEXT 0 0 ");  // a foreign column stays
    // The added line stands at the end while the query returns its lines in order. Both sorts
    // compare bytes, so the two lists line up again.
    std::ranges::sort(expected);
    EXPECT_THAT(columns(old_db), ElementsAreArray(expected));
    EXPECT_THAT(indexes(old_db), ElementsAreArray(indexes(new_db)));
    EXPECT_EQ(old_db.row<int>("PRAGMA user_version").value(), current_version);
}

// ---- what the steps make of old rows ---------------------------------------------------------------------

enum Tables : std::uint8_t { oldest, todays };

// One case: rows put into a file of a given version, and what a query must find after the next
// start. With `oldest` the tables come from old_file. With `todays` a new file is made and only
// its version is set back, so the steps also have to cope with tables and columns that are already
// there.
struct OldRows {
    const char* what;
    // The upgrade begins here and goes on to current_version, so the answer is what the whole
    // chain makes of the rows, not one step alone. A new step that touches the same rows can
    // change the answers of older cases.
    int version;    // of the file
    Tables tables;  // the form that they have
    // May hold several statements. Where a key is left out, SQLite numbers the rows from 1 in the
    // order of insertion, and answers rely on it: "personal_bests 2 texas cota" names the second
    // row of its INSERT. A case whose rows break a rule of today's tables has to lift it first, as
    // the one with the same issue twice drops the unique index.
    const char* rows;
    // UNION ALL lets one question cover two tables. Of the BMWs #12 and #7, the best laps 140.2
    // and 139.8 become one row with 139.8, and the histories of 30 and 5 laps become one with 30.
    // The two tables spell the merged car differently, and the answer holds both forms.
    const char* question;
    // Compared without regard to order, but a row that comes twice must be listed twice. For the
    // setup of session 7 the laps are 99, 101 and 103, and the 99 visited the pit lane. That
    // leaves 2 laps, a best of 101.0 and a median of (101 + 103) / 2 = 102.0. Session 8 has no
    // laps, so its count of 9 stays and its times are empty.
    Texts answer;
};
// GoogleTest finds this by its name and the namespace of OldRows. Without it, a failing case would
// be shown as the raw bytes of the struct.
void PrintTo(const OldRows& rows, std::ostream* out) { *out << rows.what; }

// The cases get no names of their own, so they run as become/0, become/1 and so on. One that is
// put in the middle moves the numbers of those behind it.
class UpgradeRows : public testing::TestWithParam<OldRows> {};

TEST_P(UpgradeRows, become) {
    const OldRows& given = GetParam();
    const StoreFolder folder;
    if (given.tables == oldest) {
        // Lives only in this branch, so the connection is gone before the file is opened for the
        // upgrade.
        auto file = old_file(folder, given.version);
        ASSERT_TRUE(file.run_script(Sql::assembled(given.rows)));
    } else {
        Database file = open(folder);
        const auto done = file.run_script(
            Sql::assembled(fmt::format("PRAGMA user_version = {}; {}", given.version, given.rows)));
        ASSERT_TRUE(done) << done.error().text;
    }
    Database db = open(folder);
    // Of the three spellings of the Nürburgring, B has two corners and the others one each, so B
    // stays. It gains c3, whose number 3 it lacked, but not a1, since it has a corner 1 already.
    EXPECT_THAT(texts(db, given.question), UnorderedElementsAreArray(given.answer));
    EXPECT_EQ(db.row<int>("PRAGMA user_version").value(), current_version);
}

// clang-format off
const OldRows cases[] = {
    {"a session of a game that was not stored", 0, oldest, R"(
        INSERT INTO sessions (track_name, car_name, started_at) VALUES
            ('Spa-Francorchamps', 'F1 23', 1), ('Spa', 'F1 Racing', 2), ('Monza', 'BMW_M4_GT4', 3),
            ('Monza', 'ferrari_296_gt3', 4), ('Tarumã', 'x', 5))",
     "SELECT track_name || ' ' || IFNULL(game, '-') FROM sessions",
     {"spa f1", "spa -", "monza acc", "monza -", "tarumã ams2"}},

    {"two goals of one car and track: the newer", 0, oldest, R"(
        INSERT INTO user_goals VALUES
            ('Nürburgring', 'Mercedes-AMG GT3', 118.0, 100), ('Nurburgring', 'mercedes_amg_gt3', 117.5, 200))",
     "SELECT track_name || ' ' || car_name || ' ' || target_lap_time || ' ' || set_at FROM user_goals",
     {"nurburgring mercedes_amg_gt3 117.5 200"}},

    {"cars that differ only in the race number: the faster best, the longer history", 4, oldest, R"(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at) VALUES
            ('spa', 'BMW M4 GT3 #12', 140.2, 1, 1), ('spa', 'BMW M4 GT3 #7', 139.8, 2, 1);
        INSERT INTO setup_telemetry_history (car, track, condition_key, total_laps, last_updated, avg_hot_pressure_fl,
            avg_hot_pressure_fr, avg_hot_pressure_rl, avg_hot_pressure_rr) VALUES
            ('BMW M4 GT3 #12', 'spa', 'race_dry_soft', 30, 1, 27, 27, 27, 27),
            ('BMW M4 GT3 #7', 'spa', 'race_dry_soft', 5, 1, 27, 27, 27, 27))",
     R"(SELECT car_name || ' ' || best_lap_time FROM personal_bests
        UNION ALL SELECT car || ' ' || total_laps FROM setup_telemetry_history)",
     {"bmw_m4_gt3 139.8", "BMW M4 GT3 30"}},

    {"a corner's name in a tip", 16, oldest, R"(
        INSERT INTO coaching_tips (session_id, coaching_level, priority, text, corner_id, fingerprint, enqueue_time,
            created_at) VALUES (1, 1, 1, 'Brake later', 'T7', 1, 1, 1))",
     "SELECT corner_label FROM coaching_tips",
     {"T7"}},

    {"brake ducts under their old name", 7, todays, R"(
        INSERT INTO setup_issues (session_id, issue_type, severity, category, affected_area, description,
            recommendation, created_at)
        SELECT column1, 'brake_ducts_too_restricted', 'low', 'brakes', column2, '', '', 1
        FROM (VALUES (1, 'Front Brakes'), (1, 'Front Brake Ducts'), (2, 'Rear Brakes')))",
     "SELECT session_id || ' ' || affected_area FROM setup_issues",
     {"1 Front Brake Ducts", "2 Rear Brake Ducts"}},

    {"one track under three names: the one with most corners, and the corners it lacked", 14, todays, R"(
        INSERT INTO tracks VALUES (1, 'Nürburgring', 'A', 1), (2, 'Nurburgring', 'B', 1), (3, 'Nurburgring ', 'C', 1);
        INSERT INTO corners SELECT NULL, column1, column2, column3, 0, 0, 0, 0, 0, 0, '', '', 0, 0
        FROM (VALUES (1, 1, 'a1'), (2, 1, 'b1'), (2, 2, 'b2'), (3, 3, 'c3')))",
     R"(SELECT t.name || ' ' || t.display_name || ' ' || group_concat(c.corner_name)
        FROM tracks t JOIN corners c USING (track_id) GROUP BY track_id)",
     {"nurburgring B b1,b2,c3"}},

    {"a setup's lap times and laps, from its session", 21, todays, R"(
        INSERT INTO laps (session_id, lap_number, lap_time, visited_pit_lane) VALUES
            (7, 1, 99, 1), (7, 2, 101, 0), (7, 3, 103, 0);
        INSERT INTO setup_snapshots (car, track, session_id, session_type, weather, created_at, setup_hash, total_laps)
            VALUES ('a', 'spa', '7', 'race', 'dry', 1, 'x', 9), ('a', 'spa', '8', 'race', 'dry', 1, 'x', 9))",
     R"(SELECT session_id || ' ' || IFNULL(best_lap_time, '-') || ' ' || total_laps || ' ' || IFNULL(median_lap_time, '-')
        FROM setup_snapshots)",
     {"7 101.0 2 102.0", "8 - 9 -"}},

    {"sectors that are only a fragment", 25, todays, R"(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, best_sector_1, best_sector_2, lap_id,
            achieved_at) VALUES ('spa', 'a', 100, 1.9, 2.0, 1, 1);
        INSERT INTO laps (session_id, lap_number, sector_2_time) VALUES (1, 1, 1.5), (1, 2, 2.0), (1, 3, NULL))",
     R"(SELECT IFNULL(best_sector_1, '-') || ' ' || best_sector_2 FROM personal_bests
        UNION ALL SELECT lap_number || ' ' || is_valid FROM laps)",
     {"- 2.0", "1 0", "2 1", "3 1"}},

    {"a best under two spellings of its track: the faster, of each game", 28, todays, R"(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, game) VALUES
            ('Spa-Francorchamps', 'a', 139, 1, 1, 'acc'), ('spa', 'a', 140, 2, 1, 'acc'), ('spa', 'a', 150, 3, 1, 'lmu'))",
     "SELECT track_name || ' ' || best_lap_time || ' ' || game FROM personal_bests",
     {"spa 139.0 acc", "spa 150.0 lmu"}},

    {"fuel that was measured on too few laps", 31, todays, R"(
        INSERT INTO setup_telemetry_history (car, track, condition_key, last_updated, total_laps, avg_fuel_per_lap,
            fuel_consumption_samples, game) VALUES
            ('a', 'spa', 'x', 1, 20, 3, 3, 'acc'), ('b', 'spa', 'x', 1, 20, 3, 5, 'acc'))",
     "SELECT car || ' ' || avg_fuel_per_lap FROM setup_telemetry_history",
     {"a 0.0", "b 3.0"}},

    {"the pace of a setup in the wet", 37, todays, R"(
        INSERT INTO laps (session_id, lap_number, lap_time, rain_intensity_max) VALUES (7, 1, 100, 0), (7, 2, 120, 2);
        INSERT INTO setup_snapshots (car, track, session_id, session_type, weather, created_at, setup_hash, avg_lap_time)
            VALUES ('a', 'spa', '7', 'race', 'WET', 1, 'x', 110), ('a', 'spa', 'seven', 'race', 'dry', 1, 'x', 110))",
     "SELECT '' || IFNULL(median_lap_time, '-') FROM setup_snapshots",
     {"120.0", "-"}},

    {"learned corners: of one game, of two, and never dated", 43, oldest, R"(
        INSERT INTO learned_corners SELECT column1, column2, 1, 0, 0, 0, 0, 0, NULL, 'slow', 'left', 2, 500
        FROM (VALUES ('spa', 'gp'), ('spa', 'short'), ('monza', ''), ('imola', ''));
        INSERT INTO learned_corner_epochs VALUES ('spa', 'acc', 400), ('monza', 'acc', 400), ('monza', 'ac', 400))",
     R"(SELECT track_name || ' ' || layout || ' ' || game FROM learned_corners UNION ALL
        SELECT track_name || ' ' || layout || ' ' || game || ' ' || first_learned_at FROM learned_corner_epochs)",
     {"spa gp acc", "spa short acc", "monza  ", "imola  ",  //
      "spa gp acc 400", "spa short acc 400", "monza  acc 400", "monza  ac 400", "imola   500"}},

    {"in which game a struggle was seen", 46, oldest, R"(
        INSERT INTO sessions VALUES (1, 'spa', 'Ferrari_GT4', 100), (2, 'monza', 'F1 23', 200);
        INSERT INTO laps (session_id, lap_number) VALUES (1, 1), (2, 1);
        INSERT INTO driver_struggle_areas (track_name, corner_name, issue_type, first_detected, last_detected) VALUES
            ('Spa', 'T1', 'braking', 150, 150), ('Spa', 'T2', 'braking', 250, 250), ('monza', 'T3', 'braking', 250, 250))",
     R"(SELECT track_name || ' ' || corner_name || ' ' || IFNULL(game, '-') || ' ' || IFNULL(layout, '-')
        FROM driver_struggle_areas)",
     {"spa T1 acc ", "spa T2 - -", "monza T3 f1 -"}},

    {"a reader's own name for a circuit", 47, todays, R"(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, game) VALUES
            ('catalunya', 'a', 80, 1, 1, 'f1'), ('texas', 'a', 90, 2, 1, 'f1'), ('cota', 'b', 91, 3, 1, 'f1'),
            ('Barcelona', 'a', 82, 4, 1, 'acc'))",
     R"(SELECT track_name || ' ' || best_lap_time FROM personal_bests UNION ALL
        SELECT table_name || ' ' || row_id || ' ' || old_key || ' ' || new_key FROM track_key_fold_conflicts)",
     {"barcelona 80.0", "texas 90.0", "cota 91.0", "Barcelona 82.0", "personal_bests 2 texas cota"}},

    {"a struggle under two spellings of its track", 48, todays, R"(
        INSERT INTO driver_struggle_areas (track_name, corner_name, issue_type, first_detected, last_detected, game, layout)
            VALUES ('Spa', 'T1', 'braking', 1, 1, 'acc', ''), ('spa', 'T1', 'braking', 1, 1, 'acc', ''),
            ('Monza', 'T1', 'braking', 1, 1, 'acc', ''))",
     R"(SELECT track_name FROM driver_struggle_areas UNION ALL
        SELECT old_key || '>' || new_key FROM track_key_fold_conflicts)",
     {"Spa", "spa", "monza", "Spa>spa"}},

    {"the same issue twice in a pass", 50, todays, R"(
        DROP INDEX idx_setup_issues_unique_per_pass;
        INSERT INTO setup_issues (session_id, issue_type, severity, category, affected_area, description, recommendation,
            created_at, pass_index)
        SELECT 1, 'understeer', 'low', 'x', 'y', '', '', 1, column1 FROM (VALUES (0), (0), (1)))",
     "SELECT issue_id || ' ' || pass_index FROM setup_issues",
     {"1 0", "3 1"}},

    {"levels that RaceRoom never told", 50, todays, R"(
        INSERT INTO sessions (track_name, car_name, started_at, game) VALUES
            ('spa', 'BMW M4 GT3', 1, 'raceroom'), ('spa', 'bmw_m4_gt3', 1, 'acc');
        INSERT INTO electronics_preferences (track_name, car_name, weather, session_type, tc, abs, updated_at) VALUES
            ('spa', 'BMW M4 GT3', 'dry', 'race', 1, 1, 1), ('spa', 'BMW M4 GT3', 'wet', 'race', 1, 3, 1),
            ('spa', 'bmw_m4_gt3', 'dry', 'race', 1, 1, 1))",
     "SELECT car_name || ' ' || abs FROM electronics_preferences",
     {"BMW M4 GT3 3", "bmw_m4_gt3 1"}},

    {"levels that our files had, and nobody else", 50, todays, R"(
        INSERT INTO sessions (track_name, car_name, started_at, game) VALUES
            ('spa', 'porsche_992_gt3_r', 1, 'acc'), ('spa', 'other', 1, 'ac');
        INSERT INTO electronics_preferences (track_name, car_name, weather, session_type, tc, tc2, abs, ecu_map, updated_at)
        VALUES ('spa', 'porsche_992_gt3_r', 'dry', 'race', 7, 5, 3, 0, 1), ('spa', 'porsche_992_gt3_r', 'wet', 'race', 7, 2, 3, 7, 1),
            ('spa', 'porsche_992_gt3_r', 'wet', 'practice', 8, 6, 3, 0, 1), ('spa', 'porsche_992_gt3_r', 'dry', 'practice', 7, 3, 3, 0, 1),
            ('spa', 'other', 'dry', 'race', 7, 5, 3, 0, 1))",
     "SELECT car_name || ' ' || tc || tc2 || ecu_map FROM electronics_preferences",
     {"porsche_992_gt3_r 707", "porsche_992_gt3_r 727", "porsche_992_gt3_r 807", "porsche_992_gt3_r 730", "other 750"}},

    {"passes of corners that slow laps had taken away", 51, todays, R"(
        INSERT INTO learned_corners (track_name, game, corner_number, distance_entry, distance_apex, distance_exit,
            entry_speed, apex_speed, corner_type, direction, gear_at_apex, learned_at) VALUES
            ('spa', 'acc', 1, 60, 100, 140, 200, 100, 'slow', 'left', 2, 5),
            ('spa', 'acc', 2, 460, 500, 540, 200, 100, 'slow', 'left', 2, 5);
        INSERT INTO learned_corner_epochs (track_name, game, first_learned_at) VALUES ('spa', 'acc', 1);
        INSERT INTO corner_performance (track_name, car_name, corner_number, apex_distance, created_at, game, corner_removed_at)
            VALUES ('spa', 'a', 1, 510, 3, 'acc', 4), ('spa', 'a', 1, 2000, 3, 'acc', 4), ('spa', 'a', 1, NULL, 3, 'acc', 4))",
     "SELECT corner_number || ' ' || IFNULL(corner_removed_at, 'is back') FROM corner_performance",
     {"2 is back", "1 4", "1 4"}},

    {"a best lap in Forza that began on the way", 51, todays, R"(
        INSERT INTO sessions (track_name, car_name, started_at, game) VALUES ('spa', 'a', 1, 'forza'), ('monza', 'a', 1, 'forza');
        INSERT INTO laps (session_id, lap_number, lap_time, excluded_from_coaching) VALUES
            (1, 1, 49, 0), (1, 2, 140, 1), (1, 3, NULL, 0), (2, 1, 108, 0), (2, 2, 109, 0);
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, game) VALUES
            ('spa', 'a', 49, 1, 1, 'forza'), ('monza', 'a', 108, 4, 1, 'forza'))",
     "SELECT track_name FROM personal_bests",
     {"monza"}},

    {"more TC, which was three steps", 51, todays, R"(
        INSERT INTO setup_issues (session_id, issue_type, severity, category, affected_area, description, recommendation,
            created_at, source, applied_at) VALUES
            (1, 'driver_tc_up', 'high', 'x', 'y', '', '', 1, 'driver', NULL), (1, 'done', 'high', 'x', 'y', '', '', 1, 'driver', 2),
            (1, 'understeer', 'high', 'x', 'y', '', '', 1, 'telemetry', NULL))",
     "SELECT issue_type || ' ' || severity FROM setup_issues",
     {"driver_tc_up low", "done high", "understeer high"}},

    {"a goal from before it knew its layout: that of the best lap which is near it", 51, todays, R"(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, track_layout) VALUES
            ('silverstone', 'a', 119, 1, 1, 'GP'), ('silverstone', 'a', 58, 2, 1, 'National'), ('spa', 'a', 138, 3, 1, NULL);
        INSERT INTO user_goals (track_name, car_name, target_lap_time, set_at) VALUES
            ('silverstone', 'a', 117, 1), ('spa', 'a', 137, 1), ('monza', 'a', 107, 1))",
     "SELECT track_name || ' ' || track_layout FROM user_goals",
     {"silverstone GP", "spa ", "monza "}},

    {"a goal from before it knew its game: that of the best lap which is near it", 52, todays, R"(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, game) VALUES
            ('spa', 'a', 138, 1, 1, 'acc'), ('spa', 'a', 141, 2, 1, 'lmu');
        INSERT INTO user_goals (track_name, car_name, target_lap_time, set_at) VALUES ('spa', 'a', 137, 1), ('monza', 'a', 107, 1))",
     "SELECT track_name || ' ' || game FROM user_goals",
     {"spa acc", "monza "}},
};
// clang-format on
INSTANTIATE_TEST_SUITE_P(, UpgradeRows, testing::ValuesIn(cases));

// ---- files in a bad state ---------------------------------------------------------------------------

TEST(Upgrade, a_start_that_fails_leaves_the_file_as_it_was) {
    const StoreFolder folder;
    {
        auto file = old_file(folder, 3);
        // The trigger fires only when a row is updated, so the session is needed as well: its car
        // name carries a race number that the upgrade takes off. The failure then comes in the
        // middle of the work, with the version still at 3.
        ASSERT_TRUE(file.run_script(
            R"sql(
            INSERT INTO sessions VALUES (1, 'spa', 'F1 23 #1', 1);
            CREATE TRIGGER stop BEFORE UPDATE OF car_name ON sessions BEGIN SELECT RAISE(ABORT, 'pulled plug'); END)sql"));
        const Texts before = columns(file);
        const LogCapture log;
        // Opened while `file` is still connected, so the state before and after is read through
        // one connection. The helper open() won't do here, as it expects success.
        const auto failed = Database::open(folder.files, folder.program);
        ASSERT_FALSE(failed);
        // The text is the trigger's own, which proves that the start failed at the planted place
        // and not for another reason.
        EXPECT_EQ(failed.error().text, "pulled plug");
        EXPECT_THAT(columns(file), ElementsAreArray(before));
        EXPECT_EQ(file.row<int>("PRAGMA user_version").value(), 3);
        EXPECT_THAT(log.text(), IsEmpty()) << "nothing was done, so nothing is told";
        ASSERT_TRUE(file.run_script("DROP TRIGGER stop"));
    }
    Database db = open(folder);
    // The same file goes through once the trigger is gone, so the failed try has left nothing in
    // the way. "F1 23 #1" loses its number, and the game is found from the name.
    EXPECT_THAT(texts(db, "SELECT car_name || ' ' || game FROM sessions"), ElementsAre("F1 23 f1"));
}

// As when the disk fails at this very moment.
int hide_version(sqlite3* file, char**, const sqlite3_api_routines*) {
    const auto deny = [](void*, int action, const char* name, const char* new_value, auto...) {
        // The action has to be tested first: for other actions the name can be null, and a
        // string_view must not be made from that.
        const bool reads_version =
            action == SQLITE_PRAGMA && std::string_view(name) == "user_version" && !new_value;
        return reads_version ? SQLITE_DENY : SQLITE_OK;
    };
    return sqlite3_set_authorizer(file, deny, nullptr);
}

TEST(Upgrade, a_version_that_cannot_be_read_is_not_taken_for_the_oldest) {
    const StoreFolder folder;
    // Leaves a file of the current version with a row in it. If the failed reading counted as
    // version 0, the old steps would run over rows that are already in today's form.
    ASSERT_TRUE(open(folder).run_script(R"sql(
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, best_sector_2, lap_id, achieved_at)
        VALUES ('spa', 'a', 138, 60, 1, 1))sql"));
    // SQLite declares the parameter as a function without arguments but calls it with those of an
    // extension's entry point, hence the cast. From here on it runs for each connection that the
    // process opens.
    sqlite3_auto_extension(reinterpret_cast<void (*)()>(hide_version));
    const auto refused = Database::open(folder.files, folder.program);
    // Comes before the assertion, which would leave the test at once on failure and let the hook
    // spoil the tests after it.
    sqlite3_reset_auto_extension();
    ASSERT_FALSE(refused);
    EXPECT_EQ(refused.error().text, "not authorized");
    Database db = open(folder);
    EXPECT_THAT(texts(db, "SELECT '' || best_sector_2 FROM personal_bests"), ElementsAre("60.0"));
}

TEST(Upgrade, a_column_that_an_earlier_upgrade_missed_comes_with_its_values) {
    const StoreFolder folder;
    {
        Database db = open(folder);
        // The version stays current although columns are missing, so a start that looked at the
        // version alone would not notice. It has to compare the columns themselves.
        ASSERT_TRUE(db.run_script(
            R"sql(
            ALTER TABLE setup_issues DROP COLUMN evaluated_at;
            ALTER TABLE laps DROP COLUMN car_name;
            INSERT INTO setup_issues (session_id, issue_type, severity, category, affected_area, description,
                recommendation, created_at, skip_count) VALUES (1, 'a', 'low', 'x', 'y', '', '', 77, 2))sql"));
    }
    Database db = open(folder);
    // 77 is the created_at of the row: the column comes back filled from it, not just empty.
    EXPECT_THAT(texts(db, "SELECT '' || evaluated_at FROM setup_issues"), ElementsAre("77"));
    // The table has no rows, so this checks only that the query can be compiled, which fails if
    // the column is missing.
    EXPECT_TRUE(db.rows<std::optional<std::string>>("SELECT car_name FROM laps"));
}

TEST(Upgrade, a_file_of_a_later_version_opens_and_keeps_what_it_has) {
    const StoreFolder folder;
    {
        Database db = open(folder);
        // An older file would have all of this changed: "Spa" to lower case, "#1" cut off, a
        // sector of 1.0 cleared as a fragment. Here none of it may happen, because the steps don't
        // know what a later version means by its values.
        ASSERT_TRUE(db.run_script(R"sql(
            PRAGMA user_version = 999;
            DROP INDEX idx_laps_sectors;
            CREATE INDEX of_the_future ON laps(pinned);
            INSERT INTO personal_bests (track_name, car_name, best_lap_time, best_sector_2, lap_id, achieved_at)
                VALUES ('Spa', 'A #1', 100, 1.0, 1, 1))sql"));
    }
    Database db = open(folder);
    EXPECT_EQ(db.row<int>("PRAGMA user_version").value(), 999);
    // "Spa", "A #1" and "1.0" joined without spaces.
    EXPECT_THAT(texts(db, "SELECT track_name || car_name || best_sector_2 FROM personal_bests"),
                ElementsAre("SpaA #11.0"));
    EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM sqlite_master WHERE name = 'of_the_future'").value(), 1);
}

TEST(Upgrade, a_samples_file_gains_the_columns_it_lacks_once) {
    const StoreFolder folder;
    {
        // Opened as a bare Connection, because open_samples would make the full tables and leave
        // no column to add.
        auto old = Connection::open(folder.files.samples, std::chrono::seconds(1)).value();
        ASSERT_TRUE(old.run_script(R"sql(
            CREATE TABLE telemetry_samples (sample_id INTEGER PRIMARY KEY AUTOINCREMENT, lap_id INTEGER NOT NULL,
                timestamp REAL NOT NULL, distance INTEGER NOT NULL, speed REAL NOT NULL);
            INSERT INTO telemetry_samples VALUES (1, 2, 3, 4, 5))sql"));
    }
    const LogCapture log;
    // Each pass closes its database at the end, so the second is a true start on the file that the
    // first has changed. The log spans both and must tell of the column once.
    for (int start = 0; start < 2; ++start) {
        Database samples = Database::open_samples(folder.files, folder.program).value();
        EXPECT_EQ(samples.row<std::optional<double>>("SELECT kerb_vibration FROM telemetry_samples").value(),
                  std::nullopt);
    }
    EXPECT_EQ(log.count("added telemetry_samples.kerb_vibration"), 1);
}

TEST(Upgrade, rows_that_must_not_be_learned_from_are_gone_at_the_next_start) {
    const StoreFolder folder;
    {
        Database db = open(folder);
        // The "ok" row sits on the limits and the others each go one step past one: tc 0 instead
        // of 1, abs 13 instead of 12, tc2 -1 instead of 0, ecu_map 13 instead of 12.
        ASSERT_TRUE(db.run_script(R"sql(
            INSERT INTO electronics_preferences (track_name, car_name, weather, session_type, tc, abs, tc2, ecu_map, updated_at)
            VALUES ('ok', 'a', 'dry', 'race', 1, 12, 0, 12, 1), ('tc', 'a', 'dry', 'race', 0, 1, 0, 0, 1),
                ('abs', 'a', 'dry', 'race', 1, 13, 0, 0, 1), ('tc2', 'a', 'dry', 'race', 1, 1, -1, 0, 1),
                ('ecu', 'a', 'dry', 'race', 1, 1, 0, 13, 1);
            INSERT INTO setup_telemetry_history (car, track, condition_key, last_updated, avg_hot_pressure_fl)
            VALUES ('a', 'spa', 'race_dry_soft', 1, 0.0), ('a', 'spa', 'race_wet_soft', 1, 0.0),
                ('a', 'spa', 'racewet_soft', 1, 0.0), ('a', 'spa', 'never_read', 1, 0.5), ('a', 'spa', 'x+merged', 1, 0.0))sql"));
    }
    const LogCapture log;
    Database db = open(folder);
    EXPECT_THAT(texts(db, "SELECT track_name FROM electronics_preferences"), ElementsAre("ok"));
    // In LIKE an underscore stands for any character, so an unescaped "_wet_" would match
    // racewet_soft too. That row has to stay while race_wet_soft goes.
    EXPECT_THAT(texts(db, "SELECT condition_key FROM setup_telemetry_history"),
                ElementsAre("race_dry_soft", "racewet_soft"));
    EXPECT_TRUE(log.has("Cleaned up 4 unstorable electronics_preferences rows"));
    EXPECT_TRUE(log.has("removed 2 unrepresentative setup_telemetry_history rows"));
}

}
