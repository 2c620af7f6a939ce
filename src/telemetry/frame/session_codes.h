#pragma once
#include <cstdint>

// The codes that every reader translates its game's states into, and that analyses and overlays rely on.
namespace telemetry {

namespace session_type {  // below 4 practice, 4 to 9 qualifying, from 10 a race
inline constexpr std::uint8_t practice = 0, qualifying = 4, superpole = 9, race = 10, hotlap = 11,
                              hotstint = 12;
}

namespace session_phase {
inline constexpr std::uint8_t starting = 1, pre_formation = 2, formation_lap = 3, pre_session = 4,
                              running = 5, over = 6, after_session = 7, results = 8;
}

namespace flag_status {
inline constexpr std::uint8_t none = 0, green = 1, yellow = 2, blue = 3, white = 4, chequered = 5, black = 6;
}

namespace safety_car {
inline constexpr std::uint8_t none = 0, virtual_car = 1, full = 2, formation_or_start = 3;
}

inline constexpr std::int32_t heaviest_rain = 5;  // rain_intensity and both forecasts: 0 to 5
inline constexpr std::int32_t damp_track_grip = 4,
                              wet_track_grip = 5;  // track_grip: 0 to 6, wet from the latter

}
