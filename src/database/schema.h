#pragma once
#include "database/sqlite/connection.h"

namespace database {

// The form of the main file that this program writes; an older one climbs up to it (upgrade/).
inline constexpr int current_version = 53;

// Makes the tables of the main file that are missing, in their final form.
Result<> create_tables(Connection& connection);
// The same for the samples file.
Result<> create_samples_tables(Connection& connection);

}
