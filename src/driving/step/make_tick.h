#pragma once
#include "driving/step/driving_state.h"

namespace driving {

// Follows what every stage needs of a frame: standings, stops and impacts.
[[nodiscard]] Tick make_tick(DrivingState& state, const telemetry::FrameTick& frame_tick);

}
