#pragma once

namespace driving {

struct DrivingState;
struct Tick;

// Tells the driver of a computer that struggles, and holds the rest of the tick to the coaching throttle.
void watch_arrival(DrivingState& state, Tick& tick);

}
