#pragma once
#include "coaching/queue/queue_core.h"

#include <cmath>
#include <optional>

namespace coaching {

// Places on a lap that ends where it begins. All distances in metres.

[[nodiscard]] inline bool knows_place(const Situation& car) {
    return car.lap_length_m > 0 && car.distance_m >= 0;
}

// How far it is from one place forward to the other.
[[nodiscard]] inline double distance_forward(double from, double to, double lap_length) {
    const double ahead = std::fmod(to - from, lap_length);
    return ahead < 0 ? ahead + lap_length : ahead;
}

// On the track, and the game still sends frames.
[[nodiscard]] inline bool drives_now(const Situation& car, double now) {
    constexpr double frames_are_live_s = 2;
    return car.driving && age(car.frame_at, now) <= frames_are_live_s;
}
[[nodiscard]] bool on_straight(const Situation& car);
// The corner that the driver brakes for next.
[[nodiscard]] std::optional<BrakingPoint> next_corner(const Situation& car);

// The line is about a place that lies behind the car by now.
[[nodiscard]] bool is_past_deadline(const CoachingMessage& line, const Situation& car);
// The car has driven a quarter of the lap since.
[[nodiscard]] bool is_far_from_its_place(const CoachingMessage& line, const Situation& car);

}
