#pragma once
#include "database/sqlite/connection.h"

namespace database {

// The form of the main file that this program writes; an older one climbs up to it (upgrade/).
inline constexpr int current_version = 50;

// Every table that is missing, in its final form.
Result<> create_tables(Connection& connection);

}
