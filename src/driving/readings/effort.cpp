/*
 * Compares the driver's speed with that of his best lap at the same place, on fast stretches
 * without braking, and keeps fading sums of the time. A new lap empties the sums. Where the best
 * lap has no speed to offer, nothing is added and the old sums are judged.
 */
#include "driving/readings/effort.h"

#include <cmath>
#include <utility>

namespace driving {

bool Effort::step(const telemetry::TelemetryData& frame, const coaching::ReferenceTrace* best, double now) {
    constexpr double memory_s = 30, known_after_s = 10, easy = 1.05, most = 0.75;
    constexpr float quick = 150, pressed = 0.05F, rolls_back = 100;  // km/h, share, m
    // The first frame has none before it and counts 0 s.
    const double seconds = now - std::exchange(before_, now).value_or(now);
    // Some games count no lap for the one out of the pits, or only a moment behind the line.
    const bool crossed_line = frame.distance < std::exchange(distance_, frame.distance) - rolls_back;
    const bool is_next_lap = std::exchange(lap_, frame.lap_number) != frame.lap_number || crossed_line;
    if (is_next_lap || seconds < 0 || seconds > 1) lately_ = {};
    const std::optional<float> fastest = best ? best->speed_at(frame.distance) : std::nullopt;
    if (fastest && *fastest >= quick && frame.brake < pressed && std::isfinite(frame.speed)) {
        const double kept = std::exp(-seconds / memory_s);
        lately_.driven_s = lately_.driven_s * kept + seconds;
        lately_.slow_s = lately_.slow_s * kept + (easy * frame.speed < *fastest ? seconds : 0);
        // The time that the best lap needed for the same way: 1 s at 180 against 200 adds 0.9.
        lately_.on_best_s = lately_.on_best_s * kept + seconds * frame.speed / *fastest;
    }
    // The total alone could come from one very slow stretch, so more than three quarters of the
    // time must be slow, too.
    return lately_.driven_s > known_after_s && lately_.driven_s > easy * lately_.on_best_s
           && lately_.slow_s > most * lately_.driven_s;
}

}
