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

// In a race the chequered flag is shown from the driver's own finish on. A patch of the game can show it as
// soon as the leader is home.
class OwnFinish {
public:
    bool step(const Page& graphics, std::uint64_t session, Instant now);

private:
    std::uint64_t session_ = 0;
    std::int32_t laps_ = 0;
    std::optional<Instant> crossed_at_;
    bool has_finished_ = false;
};

// On a road from A to B the lap's clock stands at 0 until a gate behind the pits. On a circuit it never
// waits.
class StartGate {
public:
    // How often, until now
    std::uint32_t passed(const TelemetryData& frame);

private:
    int waited_ = 0;  // frames
    std::uint32_t passed_ = 0;
};

[[nodiscard]] std::optional<std::int32_t> track_grip(float surface_grip);

// Everything but whether the lap counts, and the signs of how the drive goes on.
[[nodiscard]] TelemetryData car_frame(const Pages& pages);

}
