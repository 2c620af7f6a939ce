#include "database/database.h"

#include "database/upgrade/upgrade.h"
#include "names/games.h"

#include <fmt/format.h>

#include <algorithm>

namespace database {
namespace {

constexpr std::chrono::seconds busy_timeout{5};
constexpr std::chrono::milliseconds loop_busy_timeout{5};

}

Result<Database> Database::open(const Files& files, const Program& program) {
    Database db(TRY(Connection::open(files.main, busy_timeout)), files, program);
    TRY(db.run_script(R"sql(
        PRAGMA journal_mode=WAL;
        PRAGMA synchronous=NORMAL;
        PRAGMA cache_size=-64000;
        PRAGMA temp_store=MEMORY;)sql"));
    TRY(bring_up_to_date(db));
    // From here on the file is sound. Its log is folded in by a thread that may wait (upkeep/), since the
    // loop that writes would stand still for it.
    TRY(db.run_script("PRAGMA wal_autocheckpoint=0;"));
    db.fold_log_on_close(true);
    return db;
}

Result<Database> Database::open_read_only(const Files& files, const Program& program) {
    Database db(TRY(Connection::open(files.main, busy_timeout)), files, program);
    TRY(db.run_script(R"sql(
        PRAGMA synchronous=NORMAL;
        PRAGMA cache_size=-64000;
        PRAGMA temp_store=MEMORY;
        PRAGMA query_only=ON;)sql"));
    return db;  // it may close while somebody drives, so it leaves the log as it is
}

Result<Database> Database::open_for_maintenance(const Files& files, const Program& program) {
    Database db(TRY(Connection::open(files.main, busy_timeout)), files, program);
    TRY(db.attach_samples());
    return db;
}

Result<Database> Database::open_samples(const Files& files, const Program& program) {
    Database db(TRY(Connection::open(files.samples, busy_timeout)), files, program);
    // It only appends while somebody drives: more than 2 MB of pages would bring nothing.
    TRY(db.run_script(R"sql(
        PRAGMA journal_mode=WAL;
        PRAGMA synchronous=NORMAL;
        PRAGMA cache_size=-2000;
        PRAGMA temp_store=MEMORY;
        PRAGMA journal_size_limit=67108864;
        PRAGMA wal_autocheckpoint=0;)sql"));
    TRY(bring_samples_up_to_date(db));
    db.set_busy_timeout(loop_busy_timeout);
    db.fold_log_on_close(true);
    return db;
}

bool Database::is_held_elsewhere() {
    // A transaction that begins with writing would want the samples as well, and upkeep may have them for
    // minutes. This statement wants the main file, and changes nothing.
    const auto take = [this]() -> Result<> {
        const auto undone = TRY(begin());
        return run("DELETE FROM main.sessions WHERE FALSE");
    };
    set_busy_timeout(std::chrono::milliseconds(0));
    const auto taken = take();
    set_busy_timeout(busy_timeout);
    return !taken && database::is_held_elsewhere(taken.error());
}

Result<> Database::attach_samples() { return run("ATTACH DATABASE ?1 AS samples", files_.samples); }

void Database::set_active_game(std::optional<std::string_view> game) {
    active_game_ = game && names::game_id_from_str(*game) ? std::optional<std::string>(*game) : std::nullopt;
}

std::optional<std::string> Database::last_game() {
    if (session_game) return session_game;
    if (active_game_) return active_game_;
    const auto newest = first_row<std::string>(
        "SELECT game FROM sessions WHERE game IS NOT NULL ORDER BY session_id DESC LIMIT 1");
    return newest ? *newest : std::nullopt;
}

std::int64_t Database::now() const {
    return std::chrono::duration_cast<std::chrono::seconds>(program_.clock->wall_now().time_since_epoch())
        .count();
}

Result<std::int64_t> delete_by_lap_ids(Connection& connection, std::string_view table,
                                       std::span<const std::int64_t> lap_ids) {
    constexpr std::size_t most_marks = 500;
    std::int64_t deleted = 0;
    while (!lap_ids.empty()) {
        const std::size_t count = std::min(most_marks, lap_ids.size());
        const std::vector<std::int64_t> chunk(lap_ids.begin(),
                                              lap_ids.begin() + static_cast<std::ptrdiff_t>(count));
        lap_ids = lap_ids.subspan(count);
        deleted += TRY(connection.change(
            Sql::assembled(fmt::format("DELETE FROM {} WHERE lap_id IN ({})", table, marks(count))), chunk));
    }
    return deleted;
}

}
