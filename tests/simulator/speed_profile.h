#pragma once
#include "circuit.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace simulator {

// m into the lap
inline double pit_entry() { return circuit().length() - 154; }
inline double pit_box() { return circuit().length() - 54; }
inline constexpr double pit_exit = 250;
inline constexpr double garage_box = 60;  // behind the line; before it, the pit box is the garage

inline constexpr double top_speed = 75;  // m/s
inline constexpr double shift_rpm = 8200;
inline constexpr int gears = 6;

struct Controls {
    double throttle = 0, brake = 0;  // 0 to 1
    int gear = 1;
    double to_right = 0;  // m off the line
    bool in_neutral = false;
    double blip = 0;  // what the game adds to the throttle for a gear down
};

// How a car gets round one lap, as fast as corners, engine and brakes allow.
struct SpeedProfile {
    std::vector<double> speed, time;  // at every metre: m/s, s since the start of the lap
    std::optional<double> stop;       // where it stands, m
    double stop_length = 0;           // s

    std::vector<Controls> controls;  // from every metre to the next; empty: they follow from the speed

    struct At {
        double metres, speed, acceleration;  // m, m/s, m/s²
    };
    [[nodiscard]] double duration() const { return time.back() + stop_length; }
    [[nodiscard]] double time_at(double metres) const;
    [[nodiscard]] At at(double time) const;
};

struct SpeedProfiles {
    SpeedProfile flying;         // from line to line at full speed
    SpeedProfile into_pit, out;  // a lap that ends in the pit lane, and the one after it
    // The same without a stop before the line, and then from there through the garage behind it
    SpeedProfile into_lane, through_garage;
};
[[nodiscard]] const SpeedProfiles& speed_profiles();

// The lap of somebody who drives as in `own`, and on his way from the grid or through the pits no faster than
// another car there.
[[nodiscard]] SpeedProfile held_to(const SpeedProfile& own, const SpeedProfile& other);

// The speed that a car may have at a place of the lap, m/s, besides what corners allow. At 0 it stops.
using SpeedLimit = std::function<double(double metres)>;
// Laps that follow each other. How long the car stands is for the caller to say.
[[nodiscard]] std::vector<SpeedProfile> drive_laps(std::span<const SpeedLimit> limits);

[[nodiscard]] double corner_speed(double curvature);
[[nodiscard]] double wheel_angle(double curvature);  // degrees
[[nodiscard]] int gear_for(double speed);
[[nodiscard]] double rpm_in(int gear, double speed);
// With which a car gets that acceleration, m/s², and the wheel turned by so many degrees
[[nodiscard]] Controls controls_for(double speed, double forward, double wheel);
[[nodiscard]] double drag(double speed);               // m/s²
[[nodiscard]] double best_acceleration(double speed);  // without drag
[[nodiscard]] double best_braking(double speed);

}
