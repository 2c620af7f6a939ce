#pragma once
#include "driving/driving_state.h"

namespace driving {

// Tells the queue what its gates ask: where the car is, what the track is like, what counts in this session.
// A surface that has turned wet, or dry again, is announced.
void tell_queue(coaching::MessageQueue& queue, DrivingState& state, const Tick& tick);

}
