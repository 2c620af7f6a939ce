/*
 * Saves what can still be read of a damaged table, in the order of its row ids. copy_readable_rows
 * inserts row after row until RowsById reports an error, then asks may_cross_holes and lets
 * cross_hole search for the next id after which reading works. What lies in a hole is left behind,
 * and the answer is then false.
 */
#include "database/sqlite/readable_rows.h"

#include "database/sqlite/damage.h"

#include <fmt/format.h>
#include <sqlite3.h>

namespace database {
namespace {

// The rows of a table in the order of their ids, which are their first column.
class RowsById {
public:
    explicit RowsById(sqlite3_stmt* select) : select_(select) {}

    // Each answers with SQLITE_ROW, with SQLITE_DONE after the last one, or with what is wrong there.
    int next() {
        const int found = sqlite3_step(select_);
        if (found != SQLITE_ROW) return found;
        const std::int64_t id = sqlite3_column_int64(select_, 0);
        // Damaged pages can lead back to earlier rows; ids that must grow keep the copy from going
        // round for ever.
        if (id <= last_) return SQLITE_CORRUPT;
        last_ = id;
        return found;
    }
    int seek_after(std::int64_t id) {
        last_ = id;
        sqlite3_reset(select_);
        sqlite3_bind_int64(select_, 1, id);
        return next();
    }
    // Steps that double lead across the hole, halves back to its edge.
    int cross_hole() {
        constexpr std::int64_t beyond_all_ids = std::int64_t{1} << 50;
        std::int64_t hole = last_, beyond = hole + 1;
        // With last_ at 100 it tries after 101, 103 and 107. If 107 is the first that reads,
        // halving tries 105, then 104 or 106, and ends at a readable id whose neighbour below is
        // not.
        for (std::int64_t step = 2; !can_read_after(beyond); step *= 2) {
            if (beyond > beyond_all_ids) return SQLITE_DONE;
            hole = std::exchange(beyond, beyond + step);
        }
        while (beyond - hole > 1) {
            const std::int64_t middle = hole + (beyond - hole) / 2;
            (can_read_after(middle) ? beyond : hole) = middle;
        }
        // The last probe may have been elsewhere, so the statement is placed once more.
        return seek_after(beyond);
    }

private:
    bool can_read_after(std::int64_t id) {
        const int found = seek_after(id);
        return found == SQLITE_ROW || found == SQLITE_DONE;
    }

    sqlite3_stmt* select_;
    std::int64_t last_ = 0;
};

int insert_row(sqlite3_stmt* insert, sqlite3_stmt* row) {
    for (int column = 0; column < sqlite3_column_count(row); ++column)
        sqlite3_bind_value(insert, column + 1, sqlite3_column_value(row, column));
    sqlite3_step(insert);
    // sqlite3_reset repeats the error of the step before it, so this one result covers both.
    return sqlite3_reset(insert);
}

}

Result<bool> copy_readable_rows(Connection& from, Connection& to, const std::string& table,
                                const std::function<bool()>& may_cross_holes) {
    const auto names = TRY(to.rows<std::string>("SELECT name FROM pragma_table_info(?1)", table));
    // First, because RowsById takes the id from column 0.
    std::string columns = "rowid";
    for (const std::string& name : names) columns += ", " + quoted_name(name);
    const Statement insert = TRY(to.prepare(Sql::assembled(fmt::format(
        "INSERT OR IGNORE INTO {} ({}) VALUES ({})", quoted_name(table), columns, marks(names.size() + 1)))));
    const auto select = from.prepare(Sql::assembled(fmt::format(
        "SELECT {} FROM {} NOT INDEXED WHERE rowid > ?1 ORDER BY rowid", columns, quoted_name(table))));
    // For instance, the damaged file lacks the table or one of the new columns. That is no error
    // of the new file.
    if (!select) return false;

    RowsById rows(select->handle());
    bool is_whole = true;
    int found = rows.seek_after(0);
    while (found != SQLITE_DONE) {
        if (found == SQLITE_ROW) {
            if (insert_row(insert.handle(), select->handle()) != SQLITE_OK) return last_error(to.handle());
            found = rows.next();
        } else {
            is_whole = false;
            if (!may_cross_holes()) break;
            found = rows.cross_hole();
        }
    }
    return is_whole;
}

}
