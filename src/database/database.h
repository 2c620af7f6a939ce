#pragma once
#include "base/clock.h"
#include "base/log.h"
#include "database/sqlite/connection.h"
#include "names/stored_names.h"

#include <optional>
#include <set>
#include <string>
#include <string_view>

// The store: what was driven, what was learned from it, and what the driver was told.
//
// A table, or a few that are always read together, has a pair of files, and nothing about it stands anywhere
// else except the steps that bring old files up to date (upgrade/). driving/sessions_and_laps shows the form:
//
//   the header   the records, their fields in the order of the columns, each with its description, from which
//                its JSON follows and by which it is read from a row; then the functions, each taking a
//                Database&. Two texts or two numbers side by side go into a struct, so that no caller can
//                swap them; a track and a car have types of their own (names/stored_names.h).
//   the source   from top to bottom: the CREATE text of the tables in their final form, which schema.cpp
//                lists; the column lists that several queries share; the queries, each with its SQL as a
//                literal in the function that runs it.
//
// A question over several tables has a pair of files of its own, named after what it asks: session_history,
// reference_laps.
//
// A query is one line of SQL and one call: rows<Record>(...) reads a row into a record, by its description
// and strictly; rows<double>(...) and rows<std::int64_t, std::string>(...) serve where a record would say no
// more. What a column holds otherwise than the record wants it is turned in the SQL: IFNULL(lap_time, 0.0).
// A function returns SQLite's error as it is; what the program can do without, its caller logs and skips.
namespace database {

using names::CarName;
using names::TrackName;

inline constexpr LogTarget log{"corvex_lumora_lib::database"};

struct Files {
    std::string main;
    std::string samples;
};

// Who records, and when.
struct Program {
    const Clock* clock;
    std::string version;
    float polling_rate_hz;
};

// One connection to the main file, with what is remembered for as long as it lives. It belongs to one thread
// at a time: share it as a Guarded<Database>.
class Database : public Connection {
public:
    // The handle that writes. Creates the file, or brings an older one up to date. Error codes:
    // sqlite/error.h.
    static Result<Database> open(const Files& files, const Program& program);
    // SQLite refuses every change on it.
    static Result<Database> open_read_only(const Files& files, const Program& program);
    // For long work beside the handle that writes; the samples are attached already. It often closes because
    // somebody drives, so it leaves the log alone.
    static Result<Database> open_for_maintenance(const Files& files, const Program& program);
    // The handle that writes the samples file, and nothing else. A busy file is an error after a few
    // milliseconds: its writer tries again by itself.
    static Result<Database> open_samples(const Files& files, const Program& program);

    // Whether a change of the main file would have to wait for another program. For the loop, which may not.
    [[nodiscard]] bool is_held_elsewhere();

    // From here on `samples.` names the tables of the samples file.
    Result<> attach_samples();

    // Only the games that the program knows; anything else means none.
    void set_active_game(std::optional<std::string_view> game);
    // What a query filters by when nobody names a game: that of the session being recorded, else the chosen
    // one, else that of the newest session.
    [[nodiscard]] std::optional<std::string> last_game();

    [[nodiscard]] std::int64_t now() const;  // seconds since 1970
    [[nodiscard]] const Files& files() const { return files_; }
    [[nodiscard]] const Program& program() const { return program_; }

    std::optional<std::string> session_game;        // of the session last started through this handle
    std::set<std::int64_t> sessions_without_a_car;  // for which that was logged once

private:
    Database(Connection connection, Files files, Program program)
        : Connection(std::move(connection)), files_(std::move(files)), program_(std::move(program)) {}

    Files files_;
    Program program_;
    std::optional<std::string> active_game_;
};

// Deletes what belongs to these laps. The table's name is a constant of the caller.
Result<std::int64_t> delete_by_lap_ids(Connection& connection, std::string_view table,
                                       std::span<const std::int64_t> lap_ids);

}
