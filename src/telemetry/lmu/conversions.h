#pragma once
#include "telemetry/frame/session.h"
#include "telemetry/lmu/buffers.h"

#include <algorithm>
#include <optional>

// From the game's units and codes to those of a frame.
namespace telemetry::lmu {

inline constexpr double psi_per_kpa = 0.145038;

[[nodiscard]] float celsius(double temperature);  // some versions of the plug-in publish kelvin
[[nodiscard]] float kmh(const Vector& velocity);
[[nodiscard]] float heading_of(const Rotation& orientation);
[[nodiscard]] Vec3 floats(const Vector& vector);
[[nodiscard]] std::int32_t sector_index(std::int8_t sector);  // 0 to 2

// The sector that the game counts: 1, 2, and 0 for the third. Its highest bit means something else.
[[nodiscard]] constexpr int counted_sector(std::int8_t sector) { return sector & 0x7F; }

// 0 for a time that has not been driven
[[nodiscard]] std::int32_t lap_milliseconds(double seconds);
[[nodiscard]] std::optional<std::int32_t> driven_milliseconds(double seconds);
[[nodiscard]] std::optional<float> lap_fraction(double metres, double lap_length);
[[nodiscard]] inline std::optional<std::string> if_any(std::string text) {
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

}
