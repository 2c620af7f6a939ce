/*
 * Compares a database file with a model that create_tables builds in memory, and alters the file
 * where the two differ. Indexes go first, then each table that both have either gets its missing
 * columns or, if its keys differ, is rebuilt under the same name with its rows copied over.
 * Nothing here opens a transaction: the caller has to hold one, so that an error half-way can be
 * undone, and has to run create_tables afterwards.
 */
#include "database/upgrade/table_forms.h"

#include "base/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

namespace database {
namespace {

struct Column {
    std::string table, name, type;
    bool not_null = false;
    std::optional<std::string> default_value;
};
// The order is that of the SELECT in tables_of, which puts the bound table name first.
constexpr auto description(Of<Column>) {
    return record("Column", field<&Column::table>(), field<&Column::name>(), field<&Column::type>(),
                  field<&Column::not_null>(), field<&Column::default_value>());
}

struct Table {
    std::string sql;
    std::vector<Column> columns;
    // One entry for each PRIMARY KEY or UNIQUE constraint that has an index. An INTEGER PRIMARY
    // KEY is the rowid itself and has none, so it does not show up here.
    std::set<std::string> keys;  // those that are part of the table, as "track_id,corner_number"

    // Goes by the name alone: a column whose type or default is another one counts as present and
    // is left as it is.
    [[nodiscard]] bool has(const Column& wanted) const {
        return std::ranges::find(columns, wanted.name, &Column::name) != columns.end();
    }
};

Result<std::map<std::string, Table>> tables_of(Connection& file) {
    std::map<std::string, Table> tables;
    for (auto& [name, sql] : TRY(file.rows<std::string, std::string>(
             "SELECT name, sql FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'")))
        tables[name].sql = std::move(sql);
    for (auto& [name, table] : tables) {
        table.columns = TRY(file.rows<Column>(
            "SELECT ?1, name, type, \"notnull\", dflt_value FROM pragma_table_info(?1)", name));
        // Origin 'c' marks indexes made by CREATE INDEX; those are compared by their text in
        // indexes_of instead.
        for (std::string& key :
             TRY(file.rows<std::string>({"SELECT (SELECT group_concat(name) FROM pragma_index_info(i.name))",
                                         "FROM pragma_index_list(?1) i WHERE i.origin != 'c'"},
                                        name)))
            table.keys.insert(std::move(key));
    }
    return tables;
}

// SQLite adds a NOT NULL column only with a default other than NULL, so a new column of that kind
// needs one in create_tables. Rows already there take the default, and the column comes last
// whatever its place in the model.
Result<> add_column(Connection& file, const Column& column) {
    const std::string default_value = column.default_value ? " DEFAULT " + *column.default_value : "";
    return file.run_script(Sql::assembled(fmt::format(
        "ALTER TABLE {} ADD COLUMN {} {}{}{}", quoted_name(column.table), quoted_name(column.name),
        column.type, column.not_null ? " NOT NULL" : "", default_value)));
}

Result<std::int64_t> count_rows(Connection& file, std::string_view table) {
    return file.row<std::int64_t>(Sql::assembled("SELECT COUNT(*) FROM " + quoted_name(table)));
}

// SQLite cannot change the keys of a table, so its rows move to a new one.
Result<> copy_table(Connection& file, const std::string& name, const Table& held, const Table& wanted) {
    // The order matters: the old table has to give up its name before wanted.sql can create the
    // new one, and the old one may go only after its rows are copied. Its indexes go with it, even
    // those that were up to date, and create_tables has to make them again.
    const std::int64_t before = TRY(count_rows(file, name));
    const std::string table = quoted_name(name);
    const std::string old = quoted_name(name + "_old");
    // "Legacy" is what keeps the other tables referring to this one by its name.
    TRY(file.run_script(Sql::assembled(fmt::format(
        "PRAGMA legacy_alter_table=ON; ALTER TABLE {} RENAME TO {}; PRAGMA legacy_alter_table=OFF; {}", table,
        old, wanted.sql))));
    std::string columns;
    for (const Column& column : held.columns) {
        // A column that the model no longer has is added to the new table, which bears the name by
        // now, so its values are kept. Columns that only the model has are not listed and take
        // their defaults.
        if (!wanted.has(column)) TRY(add_column(file, column));
        columns += (columns.empty() ? "" : ", ") + quoted_name(column.name);
    }
    TRY(file.run_script(Sql::assembled(
        fmt::format("INSERT INTO {0} ({2}) SELECT {2} FROM {1}; DROP TABLE {1}", table, old, columns))));

    // A row that breaks a new key already fails the plain INSERT above. This is a second check,
    // and the rollback in its message is left to the caller.
    const std::int64_t after = TRY(count_rows(file, name));
    if (after == before) return {};
    return fail_with(code::constraint, fmt::format("{} rebuild would have lost rows ({} before, {} after); "
                                                   "rolling back and leaving the original table in place",
                                                   name, before, after));
}

// Index by name, its text without the white space, which earlier versions set otherwise.
Result<std::map<std::string, std::string>> indexes_of(Connection& file) {
    std::map<std::string, std::string> indexes;
    for (auto& [name, sql] : TRY(file.rows<std::string, std::string>(
             "SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL"))) {
        // "CREATE INDEX a ON t (x)" becomes "CREATEINDEXaONt(x)", so a new line or indent in the
        // source does not make an index look changed.
        std::erase_if(sql, [](char c) { return trim({&c, 1}).empty(); });
        indexes[name] = std::move(sql);
    }
    return indexes;
}

}

Result<std::set<std::string>> bring_tables_into_form(Connection& file,
                                                     Result<> (*create_tables)(Connection&)) {
    Connection model = TRY(Connection::open(":memory:", {}));
    TRY(create_tables(model));

    const auto indexes = TRY(indexes_of(model));
    // Done before the tables are touched, since a rebuild takes a table's indexes with it and a
    // later DROP INDEX would not find them.
    for (const auto& [name, sql] : TRY(indexes_of(file)))
        if (const auto today = indexes.find(name); today == indexes.end() || today->second != sql)
            TRY(file.run_script(Sql::assembled("DROP INDEX " + quoted_name(name))));

    std::set<std::string> lacked;
    const auto held = TRY(tables_of(file));
    for (const auto& [name, wanted] : TRY(tables_of(model))) {
        const auto found = held.find(name);
        // A table that is missing as a whole is left to create_tables, and its columns are not
        // reported as lacking.
        if (found == held.end()) continue;
        const bool other_keys = found->second.keys != wanted.keys;
        for (const Column& column : wanted.columns) {
            if (found->second.has(column)) continue;
            lacked.insert(name + "." + column.name);
            // With other keys the column comes from the model's own CREATE TABLE. It is still
            // reported, because its values may have to be found.
            if (!other_keys) TRY(add_column(file, column));
        }
        if (other_keys) TRY(copy_table(file, name, found->second, wanted));
    }
    return lacked;
}

}
