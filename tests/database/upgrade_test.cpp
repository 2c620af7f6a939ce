/*
 * Checks that a new file gets its full set of tables and that opening it again neither writes to
 * it nor logs anything.
 */
#include "database/schema.h"
#include "database/store.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class NewFile : public StoreTest {};

TEST_F(NewFile, has_every_table_and_a_second_start_changes_nothing) {
    EXPECT_EQ(db.row<int>("PRAGMA user_version").value(), 50);
    constexpr Sql tables =
        "SELECT COUNT(*) FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'";
    EXPECT_EQ(db.row<int>(tables).value(), 38);
    EXPECT_EQ(samples.row<int>(tables).value(), 3);
    EXPECT_EQ(samples.row<int>("SELECT COUNT(*) FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL")
                  .value(),
              2);

    // Joins the SQL of all tables and indexes into one text, so a changed definition shows even
    // where the counts stay equal. data_version adds what this can't see, such as rows written by
    // the second connection.
    constexpr Sql everything = "SELECT group_concat(sql) FROM sqlite_master";
    const auto before = db.row<std::string>(everything).value();
    const auto changes = db.row<int>("PRAGMA data_version").value();
    const LogCapture log;
    const auto second = Database::open(folder.files, folder.program);
    EXPECT_TRUE(second);
    EXPECT_EQ(db.row<std::string>(everything).value(), before);
    EXPECT_EQ(db.row<int>("PRAGMA data_version").value(), changes) << "nothing was written";
    EXPECT_THAT(log.text(), IsEmpty());
}

}
