#pragma once
#include "driving/driving_state.h"

#include <string_view>

// The row that a lap has in the store from its first moment on.
namespace driving {

void open_lap(DrivingState& state, const Tick& tick, database::Database& db);
// It will never be completed, and its row counts for nothing. The next tick opens another.
void abandon_lap(DrivingState& state, std::string_view occasion);
// The car is somewhere else all at once. What was measured on the way there leads nowhere.
void lose_place(DrivingState& state);
// The game is gone: whatever comes next has nothing to do with this lap.
void forget_lap(DrivingState& state);
// A standing car was carried off.
void watch_for_teleport(DrivingState& state, const Tick& tick);

// Every tick: notes how long sectors are, and when the lap is over.
void follow_sectors(DrivingState& state, Tick& tick);
void follow_lap(DrivingState& state, const Tick& tick);

}
