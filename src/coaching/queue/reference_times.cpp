/*
 * Turns distance on the reference lap into time and back, by linear interpolation between
 * neighbouring points. Both searches are binary, so the points must grow in distance and in time
 * alike. What crosses the line adds or takes off one whole lap, at(lap_length_m) - at(0).
 */
#include "coaching/queue/reference_times.h"

#include <algorithm>
#include <cmath>

namespace coaching {

double ReferenceTimes::at(double distance_m) const {
    const auto next = std::ranges::lower_bound(points, distance_m, {}, &Point::distance_m);
    if (next == points.begin()) return points.empty() ? 0 : next->time_s;
    if (next == points.end()) return points.back().time_s;
    // The divisor below is above zero, as last lies before distance_m and next does not. With 4 s
    // at 100 m and 8 s at 200 m, 150 m gives 6 s.
    const Point& last = *std::prev(next);
    return last.time_s
           + (next->time_s - last.time_s) * (distance_m - last.distance_m)
                 / (next->distance_m - last.distance_m);
}

double ReferenceTimes::between(double from_m, double to_m) const {
    return to_m > from_m ? at(to_m) - at(from_m) : at(lap_length_m) - at(from_m) + at(to_m) - at(0);
}

double ReferenceTimes::between(const LapPlace& from, const LapPlace& to) const {
    const double lap_s = at(lap_length_m) - at(0);
    return at(to.distance_m) - at(from.distance_m)
           + static_cast<double>(static_cast<std::int64_t>(to.lap_epoch - from.lap_epoch)) * lap_s;
}

LapPlace ReferenceTimes::before(const LapPlace& place, double seconds) const {
    double time_s = at(place.distance_m) - seconds;
    // On a lap from 0 to 80 s, 10 s before a place at 4 s is -6 s, which becomes 74 s on the lap
    // before.
    const bool on_last_lap = time_s < at(0);
    if (on_last_lap) time_s += at(lap_length_m) - at(0);
    const auto next = std::ranges::lower_bound(points, time_s, {}, &Point::time_s);
    if (next == points.begin() || next == points.end()) return {place.lap_epoch - on_last_lap, 0};
    const Point& last = *std::prev(next);
    const double share = (time_s - last.time_s) / (next->time_s - last.time_s);
    return {place.lap_epoch - on_last_lap, std::lerp(last.distance_m, next->distance_m, share)};
}

}
