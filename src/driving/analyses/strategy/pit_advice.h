#pragma once
#include "driving/tick/tick.h"

#include <cstdint>
#include <string>

namespace driving {

// Whether a stop behind the safety car pays, and why.
struct PitAdvice {
    bool stops_now = false;
    std::string reason;
};
[[nodiscard]] PitAdvice pit_advice(const Tick& tick);

// The stop that he owes does not count yet, and his fuel lasts until it does: one now would be one more.
[[nodiscard]] bool waits_for_stop_window(const Tick& tick);

// He will have to stop, and not once more for having stopped now, or his tyres do not last: without that,
// the cheapest stop only costs places. A penalty is none: behind a safety car nobody can serve it.
[[nodiscard]] bool has_use_for_stop(const Tick& tick);

// There is such a stop before him, and he can make it now: whatever else is done there costs hardly a second.
[[nodiscard]] bool has_to_stop_anyway(const Tick& tick);

// What it costs cannot be won back before the race ends.
[[nodiscard]] bool is_too_late_for_stop(const Tick& tick);

[[nodiscard]] bool pit_lane_is_closed(const telemetry::TelemetryData& frame,
                                      const telemetry::SessionOpponents& standings);
[[nodiscard]] inline bool pit_lane_is_closed(const Tick& tick) {
    return pit_lane_is_closed(tick.frame, tick.standings);
}

// It is, and he can wait: with less than a lap of fuel a penalty costs less than a car that stands.
[[nodiscard]] bool has_to_stay_out(const Tick& tick);

// s of a normal lap, below 0 behind the entry. Until he has once driven in, the line stands for it.
[[nodiscard]] float seconds_to_pits(const Tick& tick);
// He hears a call in time to follow it on this lap. Just behind the entry he would brake for nothing.
[[nodiscard]] bool can_still_come_in(const Tick& tick);

// " Pit entry in 400 meters."; empty when it is far, behind, or not known yet
[[nodiscard]] std::string way_to_pits(const Tick& tick);

}
