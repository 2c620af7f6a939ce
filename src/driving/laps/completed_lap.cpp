/*
 * Lets a lap through only if its time lies from 30 to 1800 s, both ends included; a NaN fails the
 * comparisons and is rejected too.
 */
#include "driving/laps/completed_lap.h"

#include "base/log.h"

namespace driving {

std::optional<CompletedLap> completed_lap_checked(const CompletedLap& lap) {
    constexpr double shortest = 30, longest = 1800;
    if (lap.lap_time >= shortest && lap.lap_time <= longest) return lap;
    log_info(
        "[LAP_TRACKER] Rejecting lap {} with out-of-bounds time {:.3f}s (valid range: {:.1f}s - {:.1f}s)",
        lap.lap_number, lap.lap_time, shortest, longest);
    return std::nullopt;
}

}
