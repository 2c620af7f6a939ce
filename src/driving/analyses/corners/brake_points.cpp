#include "driving/analyses/corners/brake_points.h"

#include "driving/driving_snapshot.h"
#include "driving/reference/brake_pedal.h"
#include "driving/reference/references.h"

#include <algorithm>
#include <cmath>

namespace driving {

using database::BrakePointRow;

namespace {

template <class Point>
const Point* nearest(const std::vector<Point>& points, float distance, float reach) {
    const auto off = [&](const Point& point) { return std::fabs(point.distance - distance); };
    const auto found = std::ranges::min_element(points, {}, off);
    return found != points.end() && off(*found) < reach ? &*found : nullptr;
}

// Both laps were seen only now and then: on average the pedal went down half a frame before the point.
float metres_later(const BrakePointRow& point, const BrakePointRow& best, std::optional<float> best_rate) {
    if (!best_rate) return point.distance - best.distance;
    constexpr float own_rate = 30.303F;
    const auto half_frame = [](float speed, float rate) { return rate > 0 ? speed / 3.6F / (2 * rate) : 0; };
    return (point.distance - half_frame(point.speed, own_rate))
           - (best.distance - half_frame(best.speed, *best_rate));
}

}

void BrakePoints::observe(const Tick& tick) {
    const auto& point = tick.brake.pressed;
    if (!point) return;
    const auto& reference = tick.references.brake_points;
    const BrakePointRow* best = nearest(reference.points, point->distance, 50);
    // Who comes slower, as on an out lap, has to brake later: that is no fault.
    const bool is_as_fast = best && point->speed >= 0.95F * best->speed;
    last_offset_m_ =
        is_as_fast ? std::optional(metres_later(*point, *best, reference.polling_rate_hz)) : std::nullopt;
}

void BrakePoints::publish(const Tick&, DrivingSnapshot& snapshot) const {
    snapshot.last_brake_offset_m = last_offset_m_;
}

}
