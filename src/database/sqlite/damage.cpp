/*
 * Turns SQLite's refusals into errors and remembers damage across restarts by an empty file beside
 * the database. last_error sets that mark when the code means damage; check_if_marked later pays
 * for an integrity check only where it finds one.
 */
#include "database/sqlite/damage.h"

#include "database/sqlite/connection.h"

#include <sqlite3.h>

#include <filesystem>
#include <fstream>

namespace database {
namespace {

std::string mark_of(const std::string& file) { return file + ".suspect"; }

void mark_files_of(sqlite3* connection) {
    // A database in memory has an empty file name and gets no mark.
    for (int index = 0; const char* name = sqlite3_db_name(connection, index); ++index)
        if (const char* file = sqlite3_db_filename(connection, name); file && *file) mark_damaged(file);
}

Result<> check_integrity(const std::string& file) {
    auto connection = TRY(Connection::open(file, std::chrono::seconds(5)));
    const auto verdict = TRY(connection.row<std::string>("PRAGMA integrity_check(1)"));
    if (verdict == "ok") return {};
    return fail_with(code::corrupt, sqlite3_errstr(SQLITE_CORRUPT));
}

}

tl::unexpected<Error> last_error(sqlite3* connection) {
    // The low byte is the primary code: 267 becomes 11, corrupt.
    auto error = fail_with(sqlite3_errcode(connection) & 0xFF, sqlite3_errmsg(connection));
    if (is_damaged(error.value())) mark_files_of(connection);
    return error;
}

Result<> check_if_marked(const std::string& file) {
    std::error_code ignored;
    if (!std::filesystem::exists(mark_of(file), ignored)) return {};
    const auto sound = std::filesystem::exists(file, ignored) ? check_integrity(file) : Result<>();
    if (sound) remove_damage_mark(file);
    // An error other than damage, such as a busy file, lets the start go on, and the mark stays
    // for another try.
    return sound || !is_damaged(sound.error()) ? Result<>() : sound;
}

void mark_damaged(const std::string& file) { std::ofstream{mark_of(file)}; }

void remove_damage_mark(const std::string& file) {
    std::error_code ignored;
    std::filesystem::remove(mark_of(file), ignored);
}

}
