/*
 * Rewrites the values of one column to what a key function makes of them. changed_names first
 * collects the distinct values that would change, and the updates then go through that finished
 * list. rename_values leaves a row that collides under its old name, whereas merge_values deletes
 * one of the two rows before it renames.
 */
#include "database/upgrade/rename.h"

#include <fmt/format.h>

namespace database {
namespace {

using Names = std::vector<std::pair<std::string, std::string>>;

Result<Names> changed_names(Connection& db, std::string_view table, std::string_view column,
                            const KeyOf& key) {
    Names changed;
    const std::string query = fmt::format("SELECT DISTINCT {} FROM {}", column, table);
    for (std::string& name : TRY(db.readable_rows<std::string>(Sql::assembled(query))))
        if (std::string now = key(name); now != name) changed.emplace_back(std::move(name), std::move(now));
    return changed;
}

}

// Counts rows and values apart: a name with 5 rows of which 2 collide adds 3 to rows and 1 to
// values; one whose rows all collide adds nothing.
Result<Renamed> rename_values(Connection& db, std::string_view table, std::string_view column,
                              const KeyOf& key) {
    const std::string update = fmt::format("UPDATE OR IGNORE {0} SET {1} = ?2 WHERE {1} = ?1", table, column);
    Renamed renamed;
    for (const auto& [from, to] : TRY(changed_names(db, table, column, key))) {
        const std::int64_t rows = TRY(db.change(Sql::assembled(update), from, to));
        renamed.rows += rows;
        renamed.values += rows > 0 ? 1 : 0;
    }
    return renamed;
}

// same and better are SQL conditions over the aliases p, the row under the old name, and q, the
// row under the new one.
Result<Merged> merge_values(Connection& db, const Merge& merge, const KeyOf& key) {
    const auto sql = [&](std::string_view text) {
        return fmt::format(fmt::runtime(text), fmt::arg("table", merge.table),
                           fmt::arg("column", merge.column), fmt::arg("same", merge.same),
                           fmt::arg("better", merge.better));
    };
    // Must run first: where q is better the old row goes, so that drop_new finds only old rows
    // that have won and removes the new row in their way.
    const std::string drop_old =
        sql("DELETE FROM {table} WHERE rowid IN (SELECT p.rowid FROM {table} p WHERE p.{column} = ?1 AND "
            "EXISTS (SELECT 1 FROM {table} q WHERE q.{column} = ?2 AND {same} AND {better}))");
    const std::string drop_new =
        sql("DELETE FROM {table} WHERE rowid IN (SELECT q.rowid FROM {table} q WHERE q.{column} = ?2 AND "
            "EXISTS (SELECT 1 FROM {table} p WHERE p.{column} = ?1 AND {same}))");
    // Has no OR IGNORE, so a collision that same did not cover is an error and not a row left
    // behind.
    const std::string rename = sql("UPDATE {table} SET {column} = ?2 WHERE {column} = ?1");

    Merged merged{.names = TRY(changed_names(db, merge.table, merge.column, key))};
    // Two old names with one key are merged in turn: the second meets the rows that the first has
    // just brought under the new name.
    for (const auto& [from, to] : merged.names) {
        merged.dropped_old += TRY(db.change(Sql::assembled(drop_old), from, to));
        merged.dropped_new += TRY(db.change(Sql::assembled(drop_new), from, to));
        merged.renamed += TRY(db.change(Sql::assembled(rename), from, to));
    }
    merged.kept = TRY(db.row<std::int64_t>(Sql::assembled(sql("SELECT COUNT(*) FROM {table}"))));
    return merged;
}

}
