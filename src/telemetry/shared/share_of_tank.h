#pragma once
#include "telemetry/frame/telemetry_data.h"

namespace telemetry {

// For a game that tells no litres. No stop can be planned with it, but a page shows it as a percentage.
inline void tell_share_of_tank(TelemetryData& frame, float share) {
    frame.fuel = Told<float>::only_for_pages(share);
    frame.fuel_capacity = Told<float>::only_for_pages(1);
    frame.share_of_tank = share;
}

}
