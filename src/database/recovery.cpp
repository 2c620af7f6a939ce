#include "database/recovery.h"

#include "database/sqlite/damage.h"
#include "database/sqlite/readable_rows.h"

#include <filesystem>

namespace database {
namespace {

constexpr LogTarget program_log;

// A dying disk may try for long to read each of its bad pages, and the driver waits.
constexpr std::chrono::minutes patience{1};

std::string unfinished_copy_of(const std::string& file) { return file + ".recovering"; }
std::string finished_copy_of(const std::string& file) { return file + ".recovered"; }

void remove_unfinished_copy_of(const std::string& file) {
    const std::string copy = unfinished_copy_of(file);
    std::error_code ignored;
    for (const char* ending : {"", "-journal", "-wal", "-shm"})
        std::filesystem::remove(copy + ending, ignored);
    remove_damage_mark(copy);
}

Result<Connection> open_damaged(const std::string& file) {
    auto from = TRY(Connection::open(file, std::chrono::seconds(5)));
    TRY(from.run_script("PRAGMA query_only=ON; PRAGMA cell_size_check=ON; PRAGMA writable_schema=ON"));
    // With a bad page in the schema the first statement fails. The next ones know the tables before it.
    static_cast<void>(from.run("SELECT 1 FROM sqlite_schema"));
    return from;
}

// As they are in the damaged file: the copy is brought up to date like any other old file, which also makes
// its indexes. Only those that keep a row from being there twice are needed before. False: some are missing.
Result<bool> create_same_tables(Connection& from, Connection& to) {
    const auto version = TRY(from.row<int>("PRAGMA user_version"));
    TRY(to.run_script(Sql::assembled(fmt::format("PRAGMA user_version = {}", version))));
    auto schema =
        TRY(from.query({"SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'",
                        "AND name != 'telemetry_samples'",  // which the first versions kept here
                        "AND (type = 'table' OR sql LIKE 'CREATE UNIQUE%')"}));
    bool are_all = true;
    auto text = schema.next<std::string>();
    for (; text && *text; text = schema.next<std::string>())
        if (!to.run(Sql::assembled(**text))) are_all = false;  // it may be garbled
    return are_all && text.has_value();
}

Result<Recovered> copy_tables(Connection& from, const std::string& copy, const Clock& clock) {
    auto to = TRY(Connection::open(copy, {}));
    TRY(to.run_script("PRAGMA cache_size=-64000"));
    auto transaction = TRY(to.begin());
    bool is_whole = TRY(create_same_tables(from, to));
    std::int64_t rows = 0;
    const auto may_cross_holes = [&clock, end = clock.now() + patience] { return clock.now() < end; };
    for (const std::string& table : TRY(to.rows<std::string>(
             "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'"))) {
        const bool is_table_whole = TRY(copy_readable_rows(from, to, table, may_cross_holes));
        const auto copied =
            TRY(to.row<std::int64_t>(Sql::assembled("SELECT COUNT(*) FROM " + quoted_name(table))));
        if (copied > 0 || !is_table_whole)
            program_log.info("[DATABASE] Recovered {} rows of '{}'{}", copied, table,
                             is_table_whole ? "" : "; others cannot be read");
        rows += copied;
        is_whole = is_whole && is_table_whole;
    }
    TRY(transaction.commit());
    return rows == 0 ? Recovered::nothing : is_whole ? Recovered::everything : Recovered::part;
}

// Rows that are lost may have had the highest ids, and others still refer to these, as samples to their laps.
Result<> give_only_new_ids(Connection& db) {
    return db.run_script(R"sql(
        INSERT INTO sqlite_sequence SELECT name, 0 FROM sqlite_schema
            WHERE sql LIKE '%AUTOINCREMENT%' AND name NOT IN (SELECT name FROM sqlite_sequence);
        UPDATE sqlite_sequence SET seq = seq + 1000000;)sql");
}

Result<Recovered> copy_file(const std::string& damaged, const Files& copy, const Program& program) {
    auto from = TRY(open_damaged(damaged));
    const Recovered recovered = TRY(copy_tables(from, copy.main, *program.clock));
    if (recovered == Recovered::nothing) return recovered;
    auto db = TRY(Database::open(copy, program));
    TRY(give_only_new_ids(db));
    TRY(db.run("PRAGMA wal_checkpoint(TRUNCATE)"));  // only the file itself moves to its place
    return recovered;
}

}

void remove_old_copies(const std::string& file) {
    std::error_code ignored;
    if (!std::filesystem::exists(file, ignored)) return;
    remove_unfinished_copy_of(file);
    std::filesystem::remove(finished_copy_of(file), ignored);
}

Recovered copy_readable_part(const Files& files, const Program& program) {
    const Files copy{.main = unfinished_copy_of(files.main), .samples = files.samples};
    auto recovered = copy_file(files.main, copy, program);
    std::error_code error;
    if (recovered && *recovered != Recovered::nothing)
        std::filesystem::rename(copy.main, finished_copy_of(files.main), error);
    if (error) recovered = fail("{}", error.message());
    if (!recovered)
        program_log.info("[DATABASE] Recovering '{}' failed: {}", files.main, recovered.error().text);
    remove_unfinished_copy_of(files.main);
    return recovered.value_or(Recovered::nothing);
}

Result<> put_copy_in_place(const std::string& file) {
    const std::string copy = finished_copy_of(file);
    std::error_code error;
    if (std::filesystem::exists(file, error) || !std::filesystem::exists(copy, error)) return {};
    std::filesystem::rename(copy, file, error);
    if (error) return fail("The recovered copy '{}' cannot be renamed: {}", copy, error.message());
    return {};
}

}
