#pragma once
#include "database/database.h"

namespace database {

extern const Sql personal_bests_tables;

// The laps with the fastest first, second and third sector of each track, car and game: an optimal lap is
// made of them.
Result<std::vector<std::int64_t>> get_best_sector_lap_ids(Database& db);

}
