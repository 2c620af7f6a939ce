#pragma once
#include "driving/driving_state.h"

namespace driving {

// When there may be others than those that are known: with a session, a lap, or rain.
void read_references(DrivingState& state, const Tick& tick, database::Database& db);

}
