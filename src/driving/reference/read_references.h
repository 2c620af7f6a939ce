#pragma once
#include "driving/laps/lap_result.h"
#include "driving/reference/references.h"
#include "driving/step/tick.h"

namespace driving {

// Brings them up to date with the store, for the track, car and weather of this tick.
void read_references(References& references, const Tick& tick, const std::optional<LapResult>& last_lap,
                     database::Database& db);

}
