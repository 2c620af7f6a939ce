#pragma once
#include "overlays/feeds/lap.h"
#include "overlays/feeds/standings.h"
#include "overlays/feeds/strategy.h"
#include "overlays/feeds/traces.h"

// A window costs the driver's machine something for every message, however little of it is new on the screen.
// So of these feeds it gets what its overlay draws, as exactly as that is drawn, and hears nothing while that
// stays the same. The stream has all of them.
namespace overlays {

void keep_what_is_drawn(StandingsData& data);
void keep_what_is_drawn(LiveDeltaData& data);
void keep_what_is_drawn(FuelData& data);
// Of a trace the latest samples, which its page adds to those that it has, and now and then all of them
void keep_what_is_drawn(InputTraceData& data);
void keep_what_is_drawn(OversteerTraceData& data);
void keep_what_is_drawn(telemetry::Wheels& slip);

}
