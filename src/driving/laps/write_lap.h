#pragma once
#include "driving/laps/lap_result.h"

namespace driving {

// Completes the row of a lap, whenever the store is free for it, and fills in what is known from then on: the
// best lap so far, the sectors, and what the lap is good for.
void write_lap(database::Database& db, LapResult& lap);
// The lap becomes the driver's best, if it is.
void promote_best(database::Database& db, const LapResult& lap);

}
