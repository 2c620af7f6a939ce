#include "database/upkeep/future_dates.h"

#include <algorithm>

namespace database {
namespace {

constexpr std::int64_t day = 86'400;  // less is a time zone, or a clock that runs badly

struct DateColumn {
    std::string table, name;
};
constexpr auto description(Of<DateColumn>) {
    return record("DateColumn", field<&DateColumn::table>(), field<&DateColumn::name>());
}

// All that hold seconds since 1970
Result<std::vector<DateColumn>> date_columns(Database& db) {
    return db.rows<DateColumn>(R"sql(
        SELECT t.name, c.name FROM main.sqlite_schema t, pragma_table_info(t.name) c
        WHERE t.type = 'table' AND (c.name LIKE '%\_at' ESCAPE '\' OR c.name LIKE '%\_date' ESCAPE '\'
            OR c.name IN ('last_updated', 'first_detected', 'last_detected', 'geometry_epoch')))sql");
}

Result<std::int64_t> newest_date(Database& db, const std::vector<DateColumn>& columns) {
    std::int64_t newest = 0;
    for (const auto& [table, name] : columns)
        newest = std::max(newest, TRY(db.row<std::int64_t>(Sql::assembled(
                                      fmt::format("SELECT IFNULL(CAST(MAX({}) AS INTEGER), 0) FROM {}",
                                                  quoted_name(name), quoted_name(table))))));
    return newest;
}

// Sessions that were driven one after the other while the clock was ahead
struct Run {
    std::int64_t sessions = 0;
    std::int64_t first = 0;   // when the first of them began, by that clock
    std::int64_t before = 0;  // when the session before them began, by a clock that was right
    std::int64_t after = 0;   // and the next; or now
};
constexpr auto description(Of<Run>) {
    return record("Run", field<&Run::sessions>(), field<&Run::first>(), field<&Run::before>(),
                  field<&Run::after>());
}

// The one that is furthest ahead, so that no other has dates behind its first.
Result<std::optional<Run>> furthest_run(Database& db) {
    return db.first_row<Run>(R"sql(
        WITH furthest AS (SELECT session_id AS id FROM sessions WHERE started_at > ?1 + ?2
                          ORDER BY started_at DESC LIMIT 1),
            earlier AS (SELECT IFNULL(MAX(session_id), 0) AS id, IFNULL(MAX(started_at), 0) AS began
                        FROM sessions, furthest WHERE session_id < furthest.id AND started_at <= ?1 + ?2)
        SELECT COUNT(*), MIN(started_at), earlier.began,
            (SELECT IFNULL(MIN(started_at), ?1) FROM sessions
             WHERE session_id > furthest.id AND started_at BETWEEN earlier.began AND ?1)
        FROM sessions, furthest, earlier WHERE session_id > earlier.id AND session_id <= furthest.id
        GROUP BY furthest.id)sql",
                             db.now(), day);
}

}

Result<> move_future_dates_back(Database& db) {
    if (!TRY(db.row<bool>("SELECT 2 * TOTAL(started_at > ?1) < COUNT(*) FROM sessions", db.now() + day)))
        return {};
    auto transaction = TRY(db.begin());
    while (const auto run = TRY(furthest_run(db))) {
        const auto columns = TRY(date_columns(db));
        const std::int64_t span = TRY(newest_date(db, columns)) - run->after;
        if (run->first - span < run->before) {
            log.info("[DB] {} sessions are dated ahead of the clock, which may be wrong itself",
                     run->sessions);
            break;
        }
        for (const auto& [table, name] : columns)
            TRY(db.run(Sql::assembled(fmt::format("UPDATE {0} SET {1} = {1} - ?1 WHERE {1} >= ?2",
                                                  quoted_name(table), quoted_name(name))),
                       span, run->first));
        log.info("[DB] {} sessions were driven while the clock was ahead: moved back by {} days",
                 run->sessions, span / day);
    }
    return transaction.commit();
}

}
