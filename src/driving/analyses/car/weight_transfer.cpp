/*
 * Reports a fault when a car that was calm in the last frame is suddenly both braking and
 * cornering.
 */
#include "driving/analyses/car/weight_transfer.h"

#include <cmath>
#include <utility>

namespace driving {

void WeightTransfer::judge(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const float braking = -frame.g_lon, turning = std::fabs(frame.g_lat);
    const bool is_slow = frame.speed < 60;
    // Updated before slow frames return, so that a slow frame counts as calm for the next.
    const bool was_calm = std::exchange(is_calm_, is_slow || (braking < 0.1F && turning < 0.125F));
    if (is_slow) return;
    tick.technique.watched_for(coaching::LoopAction::brake_then_turn);
    if (!was_calm || !(braking > 0.2F && turning > 0.25F)) return;
    tick.technique.add_fault(coaching::LoopAction::brake_then_turn, {}, {"simultaneous_g", "g", turning});
}

}
