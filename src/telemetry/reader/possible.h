#pragma once
#include "telemetry/frame/telemetry_data.h"

// Anything may stand in a game's memory or in a datagram, and what is believed is spoken and stored. The
// limits are wide: they tell a number from junk, not a good value from a bad one.
namespace telemetry {

inline constexpr float longest_lap_m = 200'000;

// A frame that is farther along than any track is long tells nothing.
[[nodiscard]] bool is_on_a_track(const TelemetryData& frame);

// What no car can have counts as not told, or as 0.
void drop_impossible(TelemetryData& frame);

}
