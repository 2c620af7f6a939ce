#pragma once
#include <cstdint>
#include <optional>

// From what simulators publish to what a frame carries. Anything may stand in a game's memory.
namespace telemetry {

// What a wild count comes to after some arithmetic.
[[nodiscard]] std::int32_t within_32_bits(std::int64_t count);
// Toward zero, at most what fits; 0 for what is no number.
[[nodiscard]] std::int32_t whole_milliseconds(double seconds);
// 0 to 255 °C; absent for 0, which is what games without a thermometer say.
[[nodiscard]] std::optional<std::uint8_t> whole_degrees(float celsius);
// A race over 1 to 1000 laps; anything else means that it is not run over laps.
[[nodiscard]] std::optional<std::int32_t> race_laps(std::int64_t count);

}
