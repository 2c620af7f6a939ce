/*
 * Stateless conversions of the game's temperatures, vectors, sectors, times and distances into the
 * units and codes of a frame.
 */
#include "telemetry/lmu/conversions.h"

#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::lmu {

float celsius(double temperature) {
    // Above 200 the value is taken for kelvin: 300 becomes 26.85, while 90 stays. BrakeThermometer
    // bypasses this once it knows that its readings are celsius.
    constexpr double hottest_celsius = 200, zero = 273.15;
    return only_finite(static_cast<float>(temperature > hottest_celsius ? temperature - zero : temperature));
}

// Not std::hypot, which makes 0 of {0, 0, NaN}
float kmh(const Vector& velocity) {
    const auto [x, y, z] = velocity;
    return static_cast<float>(std::sqrt(x * x + y * y + z * z) * 3.6);
}

float heading_of(const Rotation& orientation) {
    // The car drives towards negative z, hence the negated third column.
    return static_cast<float>(std::atan2(-orientation[0][2], -orientation[2][2]));
}

Vec3 floats(const Vector& vector) {
    return {static_cast<float>(vector[0]), static_cast<float>(vector[1]), static_cast<float>(vector[2])};
}

std::int32_t sector_index(std::int8_t sector) {
    switch (counted_sector(sector)) {
        case 0: return 2;
        case 2: return 1;
        default: return 0;
    }
}

std::int32_t lap_milliseconds(double seconds) { return driven_milliseconds(seconds).value_or(0); }

std::optional<std::int32_t> driven_milliseconds(double seconds) {
    // NaN fails the comparison too and counts as not driven.
    return seconds > 0 ? std::optional(whole_milliseconds(seconds)) : std::nullopt;
}

std::optional<float> lap_fraction(double metres, double lap_length) {
    // Written as a negation so that a NaN length is refused along with 0.
    if (!(lap_length > 0)) return std::nullopt;
    return std::clamp(static_cast<float>(metres) / static_cast<float>(lap_length), 0.0F, 1.0F);
}

}
