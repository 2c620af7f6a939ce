#include "driving/laps/lap_comparison.h"

#include "telemetry/reader/possible.h"

#include <algorithm>
#include <cmath>

namespace driving {

using Jump = LapComparison::Jump;

namespace {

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

LapComparison compare_laps(TimedTrace lap, TimedTrace reference) {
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
        const float speed_deficit = speed_at(reference, distance) - speed_at(lap, distance);
        comparison.points.push_back({distance, behind, speed_deficit});
        if (!(std::fabs(lost) > noticeable_s)) continue;
        (lost > 0 ? comparison.losses : comparison.gains).push_back({distance, lost, speed_deficit});
    }
    keep_largest(comparison.losses);
    keep_largest(comparison.gains);
    return comparison;
}

}
