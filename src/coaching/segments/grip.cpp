#include "coaching/segments/grip.h"

#include "base/statistics.h"

#include <algorithm>

namespace coaching {

std::optional<GripShare> grip_share_of(const SegmentResult& pass) {
    constexpr double shortest_m = 20;
    const SegmentObservation &lap = pass.lap->observation, &best = pass.reference->observation;
    if (!lap.brake_onset || !best.brake_onset || !lap.min_speed || !best.min_speed) return std::nullopt;
    const double way_m = pass.segment.apex_m - lap.brake_onset->distance_m,
                 best_way_m = pass.segment.apex_m - best.brake_onset->distance_m;
    if (best_way_m < shortest_m) return std::nullopt;
    return GripShare{lap.min_speed->value / best.min_speed->value, way_m / best_way_m};
}

std::optional<GripShare> lost_grip(std::span<const GripShare> corners) {
    // The best passes have a little luck in them.
    constexpr GripShare as_ever{.speed = 0.985, .braking = 1.015};
    if (corners.size() < fewest_for_grip) return std::nullopt;
    const auto middle = [&](double GripShare::*part) {
        std::vector<double> values;
        for (const GripShare& corner : corners) values.push_back(corner.*part);
        return *median(std::move(values));
    };
    const GripShare left{middle(&GripShare::speed), middle(&GripShare::braking)};
    const bool is_lost = left.speed < as_ever.speed && left.braking > as_ever.braking;
    return is_lost ? std::optional(left) : std::nullopt;
}

SegmentResult with_grip(SegmentResult pass, const GripShare& left) {
    constexpr double most = 1.5;    // of what is usual: some corners suffer more than others
    constexpr double longer = 2.5;  // the ways from brake to apex to throttle, for each share of speed lost
    const SegmentObservation& lap = pass.lap->observation;
    auto reference = std::make_shared<DrivenSegment>(*pass.reference);
    SegmentObservation& best = reference->observation;
    if (lap.min_speed && best.min_speed) {
        const double usual = 1 - left.speed;
        const double slower = std::clamp(1 - lap.min_speed->value / best.min_speed->value, 0.0, most * usual);
        best.min_speed->value *= 1 - slower;
        // Now and then he is as quick at the apex as on the best pass, which may have been slow there. To
        // stop takes longer all the same.
        const double stretched = longer * std::max(slower, usual);
        if (lap.brake_onset && best.brake_onset) {
            double& onset_m = best.brake_onset->distance_m;
            const double earlier_m = stretched * std::max(pass.segment.apex_m - onset_m, 0.0);
            onset_m = std::clamp(lap.brake_onset->distance_m, onset_m - earlier_m, onset_m);
        }
        if (lap.throttle_pickup && best.throttle_pickup) {
            double& pickup_m = best.throttle_pickup->distance_m;
            const double later_m = stretched * std::max(pickup_m - pass.segment.apex_m, 0.0);
            pickup_m = std::clamp(lap.throttle_pickup->distance_m, pickup_m, pickup_m + later_m);
        }
    }
    // A slower corner may want a lower gear, and what was flat out a lift: see find_pedal_window.
    if (lap.apex_gear && best.apex_gear) best.apex_gear = std::min(*best.apex_gear, *lap.apex_gear);
    pass.reference = std::move(reference);
    pass.has_less_grip = true;
    return pass;
}

}
