#pragma once
#include "database/database.h"

namespace database {

// A personal best whose lap is gone, or was taken back, moves to the next best lap of its kind. `occasion` is
// for the log.
Result<> replace_lost_bests(Database& db, std::string_view occasion);

}
