#pragma once
#include "base/clock.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace telemetry {

// A frame's `timestamp` for a game whose own clock cannot time anything: it has none, counts whole seconds,
// or tells the time of day. This one moves as the lap time does, also over the line, and by our own clock
// where the lap time does not run.
class DrivingClock {
public:
    struct Moment {
        double game_clock = 0;  // s: where the time starts, and starts anew when it runs back
        bool is_live = false;   // a new frame of driving
        Instant now;
    };
    [[nodiscard]] double timestamp(const TelemetryData& frame, const Moment& moment);

private:
    [[nodiscard]] double passed(const TelemetryData& frame, const Moment& moment);

    std::optional<Moment> before_;
    double seconds_ = 0, lap_time_ = 0, last_step_ = 0;
    double ahead_ = 0;  // s by our own clock since a running lap time last moved
};

}
