#pragma once
#include "database/sqlite/connection.h"

#include <functional>
#include <string>
#include <string_view>

namespace database {

using KeyOf = std::function<std::string(std::string_view name)>;

// Gives every value of a column the key that it has now. A row whose key is taken keeps its old value.
struct Renamed {
    std::int64_t values = 0, rows = 0;
};
Result<Renamed> rename_values(Connection& db, std::string_view table, std::string_view column,
                              const KeyOf& key);

// The same for a table in which two names of one thing may each have a row: the better one stays.
struct Merge {
    std::string_view table, column;
    std::string_view same;    // when p, under the old name, and q, under the new one, mean the same
    std::string_view better;  // when q is at least as good as p
};
struct Merged {
    std::int64_t renamed = 0;
    std::int64_t dropped_old = 0, dropped_new = 0;  // rows that stood under the old and the new name
    std::int64_t kept = 0;                          // rows of the whole table
    std::vector<std::pair<std::string, std::string>> names;

    [[nodiscard]] std::int64_t dropped() const { return dropped_old + dropped_new; }
};
// A driver has one goal for a car on a track; the newer one stays.
inline constexpr Merge goals_by_car{.table = "user_goals",
                                    .column = "car_name",
                                    .same = "q.track_name = p.track_name",
                                    .better = "q.set_at >= p.set_at"};
inline constexpr Merge goals_by_track{.table = "user_goals",
                                      .column = "track_name",
                                      .same = "q.car_name = p.car_name",
                                      .better = "q.set_at >= p.set_at"};

Result<Merged> merge_values(Connection& db, const Merge& merge, const KeyOf& key);

}
