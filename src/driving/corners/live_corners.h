#pragma once
#include "driving/driving_state.h"

// The corners of the track that is being driven, and how each is driven.
namespace driving {

// Every tick: asks for the corners of a new track until the store has answered.
void load_corners(DrivingState& state, const Tick& tick);
// From now on these are the corners. What was remembered of the old ones is of no use.
void install_corners(DrivingState& state, CornerList list);
// The same corners, better described.
void show_corners(DrivingState& state, CornerList list);

// Every tick: a corner that the car has left becomes tick.corner and a row.
void follow_corners(DrivingState& state, Tick& tick);

}
