#pragma once
#include "database/database.h"

namespace database {

enum class Recovered : std::uint8_t { nothing, part, everything };

// Puts a new main file in the place of a damaged one, which was set aside under the name `damaged`, and
// copies what can still be read of its tables. The ids of the rows stay. Without a row, or when anything goes
// wrong, there is no file at that place afterwards. The damaged one is only read.
[[nodiscard]] Recovered recover(const std::string& damaged, const Files& files, const Program& program);

}
