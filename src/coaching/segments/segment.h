#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace telemetry {
struct TelemetryData;
}

// A lap is cut into one segment for each corner, from the exit of the one before, and one to the line.
namespace coaching {

struct TimingCorner {
    std::string name;  // as it is spoken
    std::uint8_t corner_number = 0;
    double entry_m = 0, apex_m = 0, exit_m = 0;
    bool turns_right = false;
};

struct Segment {
    std::string name;
    double start_m = 0, entry_m = 0, apex_m = 0, end_m = 0;
    std::optional<std::uint8_t> corner_number;  // none: the way to the line
    bool turns_right = false;
    // To here a driver who is late on the throttle is still on his way out of the corner, though the time is
    // the next one's. 0: no corner follows on this lap.
    double way_out_m = 0;

    [[nodiscard]] bool contains(double distance_m) const {
        return distance_m >= start_m && distance_m < end_m;
    }
    [[nodiscard]] bool has_bounds_of(const Segment& other) const;
};

// Lists of corners overlap, and some end behind the line: each gives way to the one before it.
[[nodiscard]] std::vector<TimingCorner> fit_into_lap(std::vector<TimingCorner> corners, double length_m);
// None at all when a corner does not fit, or there is no corner.
[[nodiscard]] std::vector<Segment> rebuild_segments(std::span<const TimingCorner> corners, double length_m);

// As much of a frame as timing and causes need
struct TelemetryPoint {
    double time_s = 0, distance_m = 0;
    float speed_kmh = 0, brake = 0, throttle = 0, rpm = 0, lateral_g = 0;
    std::int32_t gear = 0;
    std::optional<std::array<float, 3>> position;
    bool wet = false;
};
[[nodiscard]] TelemetryPoint telemetry_point_snapshot(const telemetry::TelemetryData& frame);

using Points = std::span<const TelemetryPoint>;  // their time grows
[[nodiscard]] Points points_between(Points points, double from_s, double before_s);

}
