/*
 * Counts one stop per drive: the first frame in the pit uses up `has_driven`, and only a speed
 * above 50 outside the pits sets it again, so a start from the pit is no stop.
 */
#include "driving/readings/pit_visits.h"

#include <utility>

namespace driving {

void PitVisits::step(const telemetry::TelemetryData& frame) {
    const bool is_in_pits = frame.is_in_pit || frame.is_in_pit_lane;
    if (!is_in_pits && frame.speed > 50) has_driven = true;
    // Has to stand before `has_driven` is cleared below. The first entry is kept.
    if (frame.is_in_pit_lane && has_driven && !entry && frame.speed > 20) entry = frame.distance;
    if (!frame.is_in_pit || !std::exchange(has_driven, false)) return;
    ++stops;
    resumed_stint.reset();
    last_stop_lap = frame.lap_number;
}

void PitVisits::resume(const database::StopsSoFar& before) {
    // A stop counted before this call is newer than the stored stint and keeps its lap.
    if (stops == 0) {
        resumed_stint = before.stint_began_on;
        if (before.stops > 0) last_stop_lap = before.stint_began_on;
    }
    stops += before.stops;
}

}
