#pragma once
#include "base/guarded.h"
#include "driving/driver_history.h"
#include "driving/laps/fuel_tracker.h"

namespace driving {

// What the driving step shares with the rest of the program.
struct CoachingState {
    // Written by the step, and read by anybody
    Snapshot<DriverSessionContext> session_context;
    Snapshot<FuelTracker> fuel;  // as of the last lap

    // The records of the analyses, in the order of their rows in step/analyses.cpp
};

}
