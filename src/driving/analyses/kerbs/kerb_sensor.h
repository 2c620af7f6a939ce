#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

namespace driving {

// Feels a kerb in a single frame: by the game's own word, or by a chassis that twists or jumps away from
// where it has been resting.
class KerbSensor {
public:
    enum class Sign : std::uint8_t { vibration, warp, ride_height };
    [[nodiscard]] std::optional<Sign> feel(const telemetry::TelemetryData& frame) const;
    // The one that is pushed furthest, when that is far
    [[nodiscard]] std::optional<std::size_t> wheel_on_kerb(const telemetry::TelemetryData& frame) const;

    // With a frame off the kerbs, so many seconds after the last
    void settle(const telemetry::TelemetryData& frame, double seconds);

private:
    [[nodiscard]] bool is_warped(const telemetry::Wheels& travel) const;
    [[nodiscard]] float warp_limit(const telemetry::Wheels& travel) const;

    std::optional<telemetry::Wheels> travel_;
    std::optional<std::array<float, 2>> height_;
};

}
