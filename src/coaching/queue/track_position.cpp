/*
 * Tells where the car is in relation to the corners and to the place a line was meant for.
 * Distances are measured forward around the lap, so a stretch across the finish line needs no case
 * of its own.
 */
#include "coaching/queue/track_position.h"

#include <algorithm>

namespace coaching {

bool on_straight(const Situation& car) {
    return std::ranges::none_of(car.corners, [&](const CornerZone& corner) {
        // On a lap of 5000 m with braking at 4900 and exit at 100, the zone is 200 m long; a car
        // at 50 m is 150 m into it.
        const double into = distance_forward(corner.brake_m, car.distance_m, car.lap_length_m);
        return into < distance_forward(corner.brake_m, corner.exit_m, car.lap_length_m);
    });
}

std::optional<BrakingPoint> next_corner(const Situation& car) {
    // min_element would have nothing to point at in an empty list.
    if (car.corners.empty() || !knows_place(car)) return std::nullopt;
    const auto ahead = [&](const CornerZone& corner) {
        return distance_forward(car.distance_m, corner.brake_m, car.lap_length_m);
    };
    const CornerZone& next = *std::ranges::min_element(car.corners, {}, ahead);
    return BrakingPoint{next.brake_m, ahead(next)};
}

bool is_past_deadline(const CoachingMessage& line, const Situation& car) {
    constexpr double tolerance_m = 5;
    if (!line.offer_distance_m || !line.due_distance_m || !knows_place(car)) return false;
    // Both are measured from the offer: offered at 4900 and due at 100, the line is past once the
    // car is beyond 105 m.
    return distance_forward(*line.offer_distance_m, car.distance_m, car.lap_length_m)
           > distance_forward(*line.offer_distance_m, *line.due_distance_m, car.lap_length_m) + tolerance_m;
}

bool is_far_from_its_place(const CoachingMessage& line, const Situation& car) {
    return line.offer_distance_m && knows_place(car)
           && distance_forward(*line.offer_distance_m, car.distance_m, car.lap_length_m)
                  > car.lap_length_m / 4;
}

}
