#pragma once
#include "database/sqlite/connection.h"

#include <set>
#include <string>

namespace database {

// Gives the tables of a file the columns and the keys that they have today, as `create_tables` writes them
// down in the stores. No row and no column is lost. Indexes that are no longer known, or are others now, are
// dropped; create_tables makes them again, with the tables that are missing.
//
// Answers which columns the file did not have, as "laps.track_layout": there may be values to find for them.
Result<std::set<std::string>> bring_tables_into_form(Connection& file,
                                                     Result<> (*create_tables)(Connection&));

}
