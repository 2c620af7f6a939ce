#pragma once
#include "base/result.h"

#include <string>

struct sqlite3;

namespace database {

// What the connection has refused last. Damage also leaves a mark beside each of its files, for the next
// start: SQLite does not say which of them it was.
[[nodiscard]] tl::unexpected<Error> last_error(sqlite3* connection);

// Reads a marked file whole, and takes the mark away unless that is not possible now. Fails when the file
// is damaged. One without a mark is not touched.
[[nodiscard]] Result<> check_if_marked(const std::string& file);
void mark_damaged(const std::string& file);
void remove_damage_mark(const std::string& file);

}
