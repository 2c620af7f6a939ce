#include "telemetry/shared/units.h"

#include "base/numbers.h"

#include <algorithm>
#include <limits>

namespace telemetry {

using Limits = std::numeric_limits<std::int32_t>;

std::int32_t within_32_bits(std::int64_t count) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(count, Limits::min(), Limits::max()));
}

std::int32_t whole_milliseconds(double seconds) { return saturated<std::int32_t>(seconds * 1000); }
std::int32_t whole_milliseconds(float seconds) { return saturated<std::int32_t>(seconds * 1000); }

std::optional<std::int32_t> driven_milliseconds(float seconds) {
    return seconds > 0 ? std::optional(whole_milliseconds(seconds)) : std::nullopt;
}

std::optional<std::uint8_t> whole_degrees(float celsius) {
    if (!(celsius >= 1)) return std::nullopt;
    return static_cast<std::uint8_t>(std::min(celsius, 255.0F));
}

std::int32_t sector_of_three(std::int32_t sector, std::int32_t count) {
    return count >= 3 ? within_32_bits(std::int64_t{sector} * 3 / count) : sector;
}

std::optional<std::int32_t> race_laps(std::int64_t count) {
    return count >= 1 && count <= 1000 ? std::optional(static_cast<std::int32_t>(count)) : std::nullopt;
}

}
