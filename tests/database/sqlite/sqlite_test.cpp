/*
 * Checks the wrapper around SQLite: how values are bound and read, which ones are refused, and how
 * statements, transactions and interruptions behave. Each test opens a private database in memory,
 * so nothing carries over from one to the next. Calls return a result that holds either the value
 * or an error, and many tests look at the error's code. `Entry` and `Mood` are described field by
 * field so that whole records can be written and read.
 */
#include "base/record/json.h"
#include "database/sqlite/connection.h"

#include <gmock/gmock.h>

#include <cmath>
#include <thread>

using namespace database;
using testing::ElementsAre;

namespace {

// Every call gives a new, empty database that vanishes with its connection.
Connection memory() { return Connection::open(":memory:", std::chrono::seconds(1)).value(); }

enum class Mood : std::uint8_t { calm, tense };
// The names follow the order of the enumerators, and it is these names that are stored: a text
// that is not among them is refused on reading.
constexpr auto description(Of<Mood>) { return enumeration("Mood", "Calm", "Tense"); }

struct Entry {
    std::int64_t id = 0;
    std::uint8_t gear = 0;
    float speed = 0;
    std::optional<double> gap;
    std::string name;
    bool on = false;
    std::optional<Mood> mood;
};
// The order here must be that of the columns, since values are bound and read by position: the
// member `on` goes into a column called `is_on`.
constexpr auto description(Of<Entry>) {
    return record("Entry", field<&Entry::id>(), field<&Entry::gear>(), field<&Entry::speed>(),
                  field<&Entry::gap>(), field<&Entry::name>(), field<&Entry::on>(), field<&Entry::mood>());
}

TEST(Sqlite, a_record_comes_back_as_it_went_in) {
    Connection db = memory();
    ASSERT_TRUE(
        db.run_script("CREATE TABLE entries (id INTEGER, gear INTEGER, speed REAL, gap REAL, name TEXT, "
                      "is_on INTEGER, mood TEXT)"));
    // Values at the edge of what must survive: an id beyond 32 bits, the largest gear a byte can
    // hold, a float with no exact binary form and a letter outside ASCII.
    const Entry full{.id = -5'000'000'000,
                     .gear = 255,
                     .speed = 0.1F,
                     .gap = 0.5,
                     .name = "ü",
                     .on = true,
                     .mood = Mood::tense};
    // The default entry covers the other side: its empty optionals are stored as NULL and must
    // come back empty.
    for (const Entry& entry : {full, Entry{}})
        EXPECT_EQ(db.change("INSERT INTO entries VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)", entry).value(), 1);
    const auto entries = db.rows<Entry>("SELECT * FROM entries").value();
    ASSERT_EQ(entries.size(), 2);
    // Compared as JSON, because `Entry` has no equality operator.
    EXPECT_EQ(to_json(entries[0]), to_json(full));
    EXPECT_EQ(to_json(entries[1]), to_json(Entry{}));
}

TEST(Sqlite, whole_numbers_keep_their_sign) {
    Connection db = memory();
    EXPECT_EQ(db.row<std::int64_t>("SELECT ?1", std::int32_t{-1}).value(), -1) << "the reverse gear";
    EXPECT_EQ(db.row<std::int64_t>("SELECT ?1", std::int8_t{-1}).value(), -1);
    // The largest unsigned 32-bit number has the same bits as -1, so it must be widened without a
    // sign, unlike the two above.
    EXPECT_EQ(db.row<std::int64_t>("SELECT ?1", 4294967295U).value(), 4294967295);
}

TEST(Sqlite, only_what_fits_is_read) {
    Connection db = memory();
    // A whole number can be read as a double, but 2.0 is not accepted as an int below.
    EXPECT_EQ(db.row<double>("SELECT 3").value(), 3.0);
    EXPECT_EQ(db.row<std::optional<int>>("SELECT NULL").value(), std::nullopt);
    EXPECT_EQ((db.row<std::int8_t, std::uint16_t>("SELECT -128, 65535").value()), std::tuple(-128, 65535));

    // It must be refused for not fitting; any other error fails the check.
    const auto refused = [](const auto& result) { return !result && result.error().code == code::mismatch; };
    EXPECT_TRUE(refused(db.row<int>("SELECT NULL")));
    EXPECT_TRUE(refused(db.row<int>("SELECT 2.0")));
    EXPECT_TRUE(refused(db.row<int>("SELECT '2'")));
    EXPECT_TRUE(refused(db.row<double>("SELECT '2'")));
    EXPECT_TRUE(refused(db.row<std::string>("SELECT 2")));
    EXPECT_TRUE(refused(db.row<std::uint8_t>("SELECT 256")));
    EXPECT_TRUE(refused(db.row<std::uint8_t>("SELECT -1")));
    EXPECT_TRUE(refused(db.row<std::int8_t>("SELECT 128")));
    EXPECT_TRUE(refused(db.row<std::uint64_t>("SELECT -1")));
    EXPECT_TRUE(refused(db.row<Mood>("SELECT 'Angry'")));
    EXPECT_TRUE(refused(db.row<int, int>("SELECT 1"))) << "too few columns";
    EXPECT_TRUE(refused(db.row<int>("SELECT 1, 2"))) << "too many columns";
}

TEST(Sqlite, a_bad_row_fails_the_call_or_is_left_out) {
    Connection db = memory();
    // SQLite lets a column hold different types, so the middle row is a text that cannot be read
    // as an int. `rows` then fails as a whole, while `readable_rows` skips it.
    constexpr Sql three = "SELECT column1 FROM (VALUES (1), ('two'), (3))";
    EXPECT_FALSE(db.rows<int>(three));
    EXPECT_THAT(db.readable_rows<int>(three).value(), ElementsAre(1, 3));
    // No row is an empty answer for `first_row` but an error for `row`.
    EXPECT_EQ(db.first_row<int>("SELECT 1 WHERE 0").value(), std::nullopt);
    EXPECT_FALSE(db.row<int>("SELECT 1 WHERE 0"));
}

TEST(Sqlite, errors_carry_the_primary_code_and_wrong_counts_of_values_are_errors) {
    Connection db = memory();
    ASSERT_TRUE(db.run_script("CREATE TABLE t (a INTEGER UNIQUE)"));
    ASSERT_TRUE(db.run("INSERT INTO t VALUES (?1)", 1));
    // SQLite has a finer code for a broken UNIQUE, 2067; its low byte, 19, is the primary one,
    // which callers compare with.
    EXPECT_EQ(db.run("INSERT INTO t VALUES (?1)", 1).error().code, code::constraint);
    EXPECT_FALSE(db.run("INSERT INTO t VALUES (?1)"));
    EXPECT_FALSE(db.run("INSERT INTO t VALUES (?1)", 2, 3));
    // Refused the second time just as the first. The count below shows that not even the first
    // DELETE ran.
    for (int i = 0; i < 2; ++i)
        EXPECT_FALSE(db.run("DELETE FROM t; DELETE FROM t")) << "only the first would run";
    EXPECT_FALSE(db.run(" "));
    EXPECT_EQ(db.row<int>("SELECT COUNT(*) FROM t").value(), 1);
}

TEST(Sqlite, a_statement_may_run_inside_itself) {
    Connection db = memory();
    constexpr Sql numbers = "SELECT column1 FROM (VALUES (1), (2)) WHERE column1 > ?1";
    auto outer = db.query(numbers, 0).value();
    int seen = 0;
    // The inner call runs the same SQL while the outer query is still in the middle of its rows.
    // For 1 and for 2 it finds one number above 1, so the sum is (1 + 1) + (2 + 1) = 5; sharing
    // one cursor would upset the outer loop.
    while (const auto number = outer.next<int>().value())
        seen += *number + static_cast<int>(db.rows<int>(numbers, 1)->size());
    EXPECT_EQ(seen, 5);
}

TEST(Sqlite, a_transaction_without_a_commit_never_was) {
    Connection db = memory();
    ASSERT_TRUE(db.run_script("CREATE TABLE t (a INTEGER)"));
    // Returning before `commit` destroys the transaction with its insert still pending, which must
    // roll it back. A failing `TRY` leaves the same way.
    const auto add = [&](int number, bool keep) -> Result<> {
        auto transaction = TRY(db.begin());
        TRY(db.run("INSERT INTO t VALUES (?1)", number));
        if (!keep) return fail("changed my mind");
        return transaction.commit();
    };
    EXPECT_FALSE(add(1, false));
    EXPECT_TRUE(add(2, true));
    EXPECT_THAT(db.rows<int>("SELECT a FROM t").value(), ElementsAre(2));
}

TEST(Sqlite, another_thread_can_interrupt_even_when_nothing_is_there_any_more) {
    // Optional, so that the connection can be destroyed below while the interrupter lives on.
    std::optional<Connection> db(memory());
    const Interrupter interrupter = db->interrupter();
    // Interrupts over and over, since SQLite only stops statements that are running at that moment
    // and a single call could come too early. The thread is declared last, so it is stopped and
    // joined before the interrupter goes.
    std::jthread other([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) interrupter.interrupt();
    });
    // Has no end of its own: only the interruption brings it back.
    const auto endless =
        db->row<int>("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT MAX(i) FROM n");
    EXPECT_EQ(endless.error().code, code::interrupted);
    db.reset();
    // The connection is gone, and the other thread may be calling too; both calls must do nothing.
    interrupter.interrupt();
}

TEST(Sqlite, names_are_quoted) {
    Connection db = memory();
    // Left unquoted, the quote inside would end the column name and the rest would be read as SQL.
    // Reading the name back shows that it was taken whole.
    const std::string name = R"(a" INTEGER); DROP TABLE t; --)";
    ASSERT_TRUE(db.run_script(Sql::assembled("CREATE TABLE t (" + quoted_name(name) + " TEXT)")));
    EXPECT_EQ(db.row<std::string>("SELECT name FROM pragma_table_info('t')").value(), name);
}

}
