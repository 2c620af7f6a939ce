#include "coaching/queue/reference_times.h"

#include <algorithm>

namespace coaching {

double ReferenceTimes::at(double distance_m) const {
    const auto next = std::ranges::lower_bound(points, distance_m, {}, &Point::distance_m);
    if (next == points.begin()) return points.empty() ? 0 : next->time_s;
    if (next == points.end()) return points.back().time_s;
    const Point& last = *std::prev(next);
    return last.time_s
           + (next->time_s - last.time_s) * (distance_m - last.distance_m)
                 / (next->distance_m - last.distance_m);
}

double ReferenceTimes::between(double from_m, double to_m) const {
    return to_m > from_m ? at(to_m) - at(from_m) : at(lap_length_m) - at(from_m) + at(to_m) - at(0);
}

bool ApproachTarget::contains(std::uint64_t epoch, double distance_m) const {
    if (wraps)
        return (epoch == lap_epoch && distance_m < end_m) || (epoch + 1 == lap_epoch && distance_m > start_m);
    return epoch == lap_epoch && distance_m > start_m && distance_m < end_m;
}

double ApproachTarget::seconds_left(std::uint64_t epoch, double distance_m) const {
    if (epoch == lap_epoch) {
        const double from = std::min(wraps ? distance_m : std::max(distance_m, start_m), end_m);
        return times->at(end_m) - times->at(from);
    }
    const bool on_the_lap_before = wraps && epoch + 1 == lap_epoch;
    const double from = on_the_lap_before ? std::max(distance_m, start_m) : start_m;
    return wraps ? times->between(from, end_m) : times->at(end_m) - times->at(from);
}

}
