#pragma once
#include <array>
#include <cstdint>

namespace telemetry {
struct TelemetryData;
}

namespace input {

// What the effects need of a frame, in its units. All zero: there is none.
struct HapticTelemetry {
    std::array<float, 4> slip_ratio{}, suspension_travel{};
    double last_impact_time = 0;
    float rpms = 0, max_rpms = 0;
    std::int32_t gear = 0;
    float brake = 0, throttle = 0, speed = 0, g_lat = 0, g_lon = 0, last_impact_magnitude = 0;
    bool tc_active = false, abs_active = false;
};

// Every number of it is finite: a single NaN would stay in an effect's loudness for good.
[[nodiscard]] HapticTelemetry haptic_telemetry(const telemetry::TelemetryData& frame);

}
