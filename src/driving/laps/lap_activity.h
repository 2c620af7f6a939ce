#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

// What the driver did on a lap, as shares of its frames: it tells a lap at speed from all others.
struct LapSignals {
    std::uint32_t samples = 0;
    float off_track_fraction = 0, drift_fraction = 0, brake_event_fraction = 0, full_throttle_fraction = 0,
          no_input_fraction = 0, stationary_fraction = 0;
    float avg_speed_kmh = 0;
};
[[nodiscard]] std::string text_of(const std::optional<LapSignals>& signals);  // for the log

// Counts them, frame by frame.
class LapActivity {
public:
    void add(const telemetry::TelemetryData& frame);
    // None of a lap that was too short to tell.
    [[nodiscard]] std::optional<LapSignals> signals() const;
    // The sectors that touched the pit lane, bit 0 for sector 1. None when so few were seen that the pit lane
    // may have touched the others as well.
    [[nodiscard]] std::uint8_t pit_sectors() const;

private:
    std::uint32_t samples_ = 0, off_track_ = 0, drifting_ = 0, braking_ = 0, full_throttle_ = 0,
                  no_input_ = 0, standing_ = 0;
    double speed_sum_ = 0;
    std::uint8_t sectors_ = 0, pit_sectors_ = 0;
};

}
