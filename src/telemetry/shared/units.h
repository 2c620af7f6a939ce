#pragma once
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>

// From what simulators publish to what a frame carries. Anything may stand in a game's memory.
namespace telemetry {

inline constexpr float kmh_of_ms = 3.6F;
inline constexpr float psi_of_kpa = 0.145038F, psi_of_bar = 14.5038F, pascal_of_bar = 100'000;
inline constexpr float mm_of_m = 1000;
inline constexpr float standard_gravity = 9.81F;  // m/s²

template <std::size_t n>
[[nodiscard]] std::array<float, n> times(std::array<float, n> values, float factor) {
    for (float& value : values) value *= factor;
    return values;
}

// Front and rear, of the four wheels
[[nodiscard]] constexpr std::array<float, 2> axle_means(const std::array<float, 4>& wheels) {
    return {(wheels[0] + wheels[1]) / 2, (wheels[2] + wheels[3]) / 2};
}

// Without their signs
template <std::size_t n>
[[nodiscard]] std::array<float, n> sizes(std::array<float, n> values) {
    for (float& value : values) value = std::fabs(value);
    return values;
}

// For numbers that are 0 or below when a game has none.
template <class T>
[[nodiscard]] std::optional<T> when_positive(T value) {
    return value > 0 ? std::optional(value) : std::nullopt;
}

// What a wild count comes to after some arithmetic.
[[nodiscard]] std::int32_t within_32_bits(std::int64_t count);
// Toward zero, at most what fits; 0 for what is no number.
[[nodiscard]] std::int32_t whole_milliseconds(double seconds);
[[nodiscard]] std::int32_t whole_milliseconds(float seconds);  // 90.1 is 90,100, however it is stored
// Absent for a lap or sector that has not been driven.
[[nodiscard]] std::optional<std::int32_t> driven_milliseconds(float seconds);
// 0 to 255 °C; absent for 0, which is what games without a thermometer say.
[[nodiscard]] std::optional<std::uint8_t> whole_degrees(float celsius);
// Some tracks have more timing sectors than the three that everybody speaks of.
[[nodiscard]] std::int32_t sector_of_three(std::int32_t sector, std::int32_t count);
// A race over 1 to 1000 laps; anything else means that it is not run over laps.
[[nodiscard]] std::optional<std::int32_t> race_laps(std::int64_t count);

}
