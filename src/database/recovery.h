#pragma once
#include "database/database.h"

namespace database {

enum class Recovered : std::uint8_t { nothing, part, everything };

// Copies what can still be read of the tables of a damaged main file into a new one beside it. The ids of the
// rows stay. Without a row, or when anything goes wrong, there is no copy. The damaged file is only read, and
// stays where it is: a start that is cut short meanwhile has lost nothing, and the next one begins again.
[[nodiscard]] Recovered copy_readable_part(const Files& files, const Program& program);
// Once the damaged file is set aside, its finished copy takes its place.
[[nodiscard]] Result<> put_copy_in_place(const std::string& file);
// What a start that was cut short has left beside a file that is there.
void remove_old_copies(const std::string& file);

}
