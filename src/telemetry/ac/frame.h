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

// Seconds, or ms as in the sister game: the real game has not confirmed it yet. No session lasts longer than
// a day, so a reading above that settles it.
class TimeLeft {
public:
    std::optional<float> ms(float reading);

private:
    bool counts_ms_ = false;
};

[[nodiscard]] std::optional<std::int32_t> track_grip(float surface_grip);

// Everything but the times of the session, and whether the lap counts.
[[nodiscard]] TelemetryData car_frame(const Pages& pages);

}
