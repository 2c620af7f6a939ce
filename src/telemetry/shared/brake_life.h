#pragma once
#include "telemetry/frame/telemetry_data.h"

namespace telemetry {

// Per cent that are left of the brakes. A game that does not wear them leaves all four at 0.
[[nodiscard]] Told<Wheels> percent_left(Wheels brakes, float as_new);

}
