/*
 * Keeps the motion of the last 1.5 seconds and reports a spin when sideways force and speed change
 * enough within it, then stays quiet until the car is fast again.
 */
#include "driving/analyses/incidents/spin_watch.h"

#include <algorithm>

namespace driving {

bool SpinWatch::step(const telemetry::TelemetryData& frame, double now) {
    constexpr double window_s = 1.5;
    if (frame.speed < 1) {  // also who presses escape in a corner: the game puts him into the garage
        lately_.clear();
        return false;
    }
    std::erase_if(lately_,
                  [&](const Motion& motion) { return now < motion.at || now - motion.at > window_s; });
    lately_.push_back({now, frame.speed, frame.g_lat});

    const auto [right, left] = std::ranges::minmax(lately_, {}, &Motion::g_lat);
    const float fastest = std::ranges::max(lately_, {}, &Motion::speed).speed;
    // Slowing from 85 to 45 while g_lat swings from 1.2 to -1 is enough.
    const bool spins = frame.speed < 50 && left.g_lat - right.g_lat > 2 && fastest - frame.speed > 30;
    if (frame.speed > 80) has_spun_ = false;
    return spins && !std::exchange(has_spun_, true);
}

}
