#include "driving/laps/lap_comparison.h"

#include "coaching/segments/reference_trace.h"
#include "telemetry/reader/possible.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::ReferenceTrace;
using Place = LapComparison::Place;
using Jump = LapComparison::Jump;

namespace {

Place place_of(const ReferenceTrace& reference, float distance, float speed, float reference_speed) {
    constexpr float bends = 0.003F;  // 1/m
    const auto curvature = reference.curvature_at(distance);
    if (!curvature) return Place::unknown;
    if (*curvature >= bends) return Place::corner;
    const bool corner_follows = reference.sharpest_ahead(distance, 100).value_or(0) >= bends;
    return corner_follows && speed < 0.85F * std::max(speed, reference_speed) ? Place::braking
                                                                              : Place::straight;
}

void keep_largest(std::vector<Jump>& jumps) {
    constexpr std::size_t most = 3;
    std::ranges::stable_sort(jumps, std::greater(), [](const Jump& jump) { return std::fabs(jump.lost); });
    jumps.resize(std::min(jumps.size(), most));
}

double time_at(TimedTrace trace, float distance) {
    const auto next = std::ranges::lower_bound(trace, distance, {}, &TimedSample::distance);
    if (next == trace.end()) return trace.back().elapsed;
    if (next == trace.begin()) return next->elapsed;
    const TimedSample& before = next[-1];
    const double share = (distance - before.distance) / (next->distance - before.distance);
    return std::lerp(before.elapsed, next->elapsed, share);
}

}

float speed_at(TimedTrace trace, float distance) {
    const auto next = std::ranges::lower_bound(trace, distance, {}, &TimedSample::distance);
    return next == trace.end() ? trace.back().speed : next->speed;
}

LapComparison compare_laps(TimedTrace lap, TimedTrace reference, const ReferenceTrace* shape) {
    constexpr float step_m = 50, noticeable_s = 0.1F;
    LapComparison comparison;
    if (lap.empty() || reference.empty()) return comparison;
    const float length = std::min({lap.back().distance, reference.back().distance, telemetry::longest_lap_m});
    // A recording may begin well behind the line: the laps are level where both have begun
    const float start = std::max(lap.front().distance, reference.front().distance);
    const auto apart_at = [&](float distance) {
        return time_at(lap, distance) - time_at(reference, distance);
    };
    const double head_start = apart_at(start);
    for (float distance = 0; distance <= length; distance += step_m) {
        const auto behind = static_cast<float>(apart_at(std::max(distance, start)) - head_start);
        const float lost = comparison.points.empty() ? 0 : behind - comparison.points.back().behind;
        comparison.points.push_back({distance, behind});
        if (!(std::fabs(lost) > noticeable_s)) continue;
        const float speed = speed_at(lap, distance), reference_speed = speed_at(reference, distance);
        (lost > 0 ? comparison.losses : comparison.gains)
            .push_back(
                {.distance = distance,
                 .lost = lost,
                 .speed_deficit = reference_speed - speed,
                 .place = shape ? place_of(*shape, distance, speed, reference_speed) : Place::unknown});
    }
    keep_largest(comparison.losses);
    keep_largest(comparison.gains);
    return comparison;
}

}
