#include "driving/readings/effort.h"

#include <cmath>
#include <utility>

namespace driving {

bool Effort::step(const telemetry::TelemetryData& frame, const coaching::ReferenceTrace* best, double now) {
    constexpr double memory_s = 30, known_after_s = 10, easy = 1.05, most = 0.75;
    constexpr float quick = 150, pressed = 0.05F;  // km/h
    const double seconds = now - std::exchange(before_, now).value_or(now);
    if (std::exchange(lap_, frame.lap_number) != frame.lap_number || seconds < 0 || seconds > 1) lately_ = {};
    const std::optional<float> fastest = best ? best->speed_at(frame.distance) : std::nullopt;
    if (fastest && *fastest >= quick && frame.brake < pressed && std::isfinite(frame.speed)) {
        const double kept = std::exp(-seconds / memory_s);
        lately_.driven_s = lately_.driven_s * kept + seconds;
        lately_.slow_s = lately_.slow_s * kept + (easy * frame.speed < *fastest ? seconds : 0);
        lately_.on_best_s = lately_.on_best_s * kept + seconds * frame.speed / *fastest;
    }
    return lately_.driven_s > known_after_s && lately_.driven_s > easy * lately_.on_best_s
           && lately_.slow_s > most * lately_.driven_s;
}

}
