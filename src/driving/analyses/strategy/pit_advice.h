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

// What it costs cannot be won back before the race ends.
[[nodiscard]] bool is_too_late_for_stop(const Tick& tick);
// The driver crosses the line only once more: not even an empty tank can be filled on the way.
[[nodiscard]] bool is_last_lap(const Tick& tick);

// He sees the flag: the result tells his place in a moment.
[[nodiscard]] bool is_as_good_as_home(const Tick& tick);
// ... or the line behind which he hears of the last lap. What is said of the cars around would be in the way.
[[nodiscard]] bool nears_last_lap_or_flag(const Tick& tick);

// From the lights on, the first lap too
[[nodiscard]] bool is_race_under_way(const Tick& tick);
// In its first seconds and behind a safety car the field is close together. Its gaps say nothing then.
[[nodiscard]] bool is_field_strung_out(const Tick& tick);
// Through them everybody wins and loses places, and nobody counts.
[[nodiscard]] bool are_first_corners_behind(const Tick& tick);
// A real or a virtual one: nobody may overtake.
[[nodiscard]] bool is_behind_safety_car(const Tick& tick);

[[nodiscard]] bool pit_lane_is_closed(const Tick& tick);

// " Pit entry in 400 meters."; empty when it is far, behind, or not known yet
[[nodiscard]] std::string way_to_pits(const Tick& tick);

}
