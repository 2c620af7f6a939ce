#pragma once
#include "base/clock.h"
#include "telemetry/ac/pages.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace telemetry::ac {

// The game does not say whether a lap counts. It does until all four wheels have left the track.
class LapValidity {
public:
    bool check(std::int32_t completed_laps, std::int32_t wheels_off_track, Instant now);

private:
    std::optional<std::int32_t> lap_;
    std::optional<Instant> off_since_;
    bool is_valid_ = true;
};

[[nodiscard]] std::optional<std::int32_t> track_grip(float surface_grip);

// Everything but the time, and whether the lap counts.
[[nodiscard]] TelemetryData car_frame(const Pages& pages);

}
