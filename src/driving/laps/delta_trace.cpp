/*
 * Compares a stored lap with its reference and shapes the result for the pages: a point with both
 * speeds for each distance compared, and the jumps in the gap as translated sentences.
 */
#include "driving/laps/delta_trace.h"

#include "base/texts.h"
#include "driving/laps/lap_comparison.h"

#include <cmath>

namespace driving {
namespace {

std::vector<TimedSample> timed(const std::vector<database::DistanceSpeed>& stored) {
    std::vector<TimedSample> samples;
    samples.reserve(stored.size());
    // The fields are taken by position, so their order has to match in both types.
    for (const auto& [distance, speed, timestamp] : stored) samples.push_back({distance, speed, timestamp});
    return samples;
}

std::vector<CriticalPoint> described(const std::vector<LapComparison::Jump>& jumps, const Texts& texts) {
    std::vector<CriticalPoint> points;
    for (const LapComparison::Jump& jump : jumps) {
        // The sign only chooses the wording: a lost of -0.25 becomes "gained" with 0.25.
        const float size = std::fabs(jump.lost);
        points.push_back(
            {jump.distance, size,
             texts.translate(jump.lost > 0 ? "delta.lost_at" : "delta.gained_at",
                             {{"delta", fmt::format("{:.2f}", size)},
                              {"distance", fmt::format("{}", jump.distance)},
                              {"speed", fmt::format("{:.1f}", std::fabs(jump.speed_deficit))}})});
    }
    return points;
}

}

std::optional<DeltaTraceData> delta_trace(std::int64_t lap_id, const database::DeltaTraces& traces,
                                          const Texts& texts) {
    const auto lap = timed(traces.lap), reference = timed(traces.reference);
    const LapComparison comparison = compare_laps(lap, reference);
    // Without points there is nothing to show, and back() below needs at least one.
    if (comparison.points.empty()) return std::nullopt;
    // The total is how far the lap is behind at the last point, not the sum of the listed losses
    // and gains.
    DeltaTraceData data{.lap_id = lap_id,
                        .pb_lap_id = traces.reference_lap_id,
                        .pb_lap_time = traces.reference_time,
                        .total_delta = comparison.points.back().behind,
                        .critical_losses = described(comparison.losses, texts),
                        .critical_gains = described(comparison.gains, texts)};
    // The comparison holds only the difference in speed, so both speeds are looked up again at its
    // distance.
    for (const auto& [distance, behind, speed_deficit] : comparison.points)
        data.points.push_back({distance, behind, speed_at(lap, distance), speed_at(reference, distance)});
    return data;
}

}
