#pragma once
#include "driving/driving_state.h"

namespace driving {

// What a good lap teaches about the corners of its track: which way they bend, and where they are. The list
// that was learned is only replaced when several laps agree on another one.
void learn_corners(DrivingState& state, const Tick& tick, const LapResult& lap, database::Database& db);

}
