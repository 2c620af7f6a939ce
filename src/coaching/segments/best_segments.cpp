/*
 * Cuts a lap into segments with their times, observations and path, keeps the fastest copy of each
 * segment, and measures a pass against its reference. measure_lap() comes first; its segments are
 * then merged into the slots, unless their times are in doubt or the gain came from braking too
 * late. The driven segments are shared between laps, slots and results, so a change to one is made
 * on a copy.
 */
#include "coaching/segments/best_segments.h"

#include "coaching/segments/reference_trace.h"

#include <cmath>

namespace coaching {
namespace {

// There is no neutral result: zero gives -1. right_side_of() therefore leaves out places that
// hardly bend, and ties, before it relies on the sign.
int sign_of(double value) { return value > 0 ? 1 : -1; }

// It is the side to which the line bends in the right-hand corners.
int right_side_of(const ReferenceTrace& trace, std::span<const Segment> segments) {
    constexpr float bending = 0.002F;
    int votes = 0, sum = 0;
    for (const Segment& segment : segments) {
        const auto curvature = trace.signed_curvature_at(static_cast<float>(segment.apex_m));
        if (!segment.corner_number || !curvature || std::fabs(*curvature) < bending) continue;
        ++votes;
        sum += segment.turns_right ? sign_of(*curvature) : -sign_of(*curvature);
    }
    // The sum is the lead of the majority. With three corners against one it is 2, and 2 * 2 >= 4
    // holds; with two against one it is 1, and 2 * 1 < 3 leaves the side open.
    const bool three_in_four = votes > 0 && 2 * std::abs(sum) >= votes;
    return three_in_four ? sign_of(sum) : 0;
}

RacingLine racing_line_of(Points lap, std::span<const Segment> segments, double length_m) {
    std::vector<ReferenceTrace::Sample> samples;
    samples.reserve(lap.size());
    for (const TelemetryPoint& point : lap)
        samples.push_back({static_cast<float>(point.distance_m), point.speed_kmh, point.position});
    auto trace = ReferenceTrace::of_samples(samples, static_cast<float>(length_m), 0);
    // The lap still counts without a path: its times stay, and segment_line_offsets() later finds
    // no trace and leaves the offsets empty.
    if (!trace) return {};
    const int right = right_side_of(*trace, segments);
    return {std::make_shared<const ReferenceTrace>(std::move(*trace)), right};
}

void offer(BestSegment& slot, const BestSegment& other) {
    // On equal times the copy that is already there stays.
    if (other.driven
        && (!slot.driven || other.driven->boundaries.seconds() < slot.driven->boundaries.seconds()))
        slot = other;
}

// Who brakes too late is quicker up to the exit and pays for it behind: in a chicane's second half, and on
// the straight after that. With such a pass as the best, sound ones would be told to brake later.
bool is_overshoot(const MeasuredLap& lap, std::span<const BestSegment> best, std::size_t segment) {
    constexpr double much_later_m = 10;
    constexpr std::size_t segments_behind = 2;
    if (!best[segment].driven) return false;
    const auto onsets =
        matched_brake_onsets(lap.segments[segment]->observation, best[segment].driven->observation);
    if (!onsets || onsets->lap.distance_m - onsets->reference.distance_m <= much_later_m) return false;
    double lost_s = 0;
    // Adds up the balance from this segment on. A pass that gains 0.10 s here and loses 0.15 s in
    // the next one stands at +0.05 s and is an overshoot. The sum ends at the first segment that
    // has no best one or no sure time, as nothing can be said beyond it.
    for (std::size_t i = segment; i < best.size() && i <= segment + segments_behind; ++i) {
        if (!best[i].driven || !lap.is_sure_of(i)) break;
        lost_s += lap.segments[i]->boundaries.seconds() - best[i].driven->boundaries.seconds();
        if (lost_s > 0) return true;
    }
    return false;
}

}

bool MeasuredLap::is_sure_of(std::size_t segment) const {
    constexpr double tolerance_s = 0.05;
    // An error at the line shifts only the outer boundaries of the first and the last segment;
    // those between them do not touch it.
    return (segment != 0 && segment + 1 != segments.size()) || std::fabs(residual_s) <= tolerance_s;
}

std::optional<MeasuredLap> measure_lap(Points lap, const LineCrossings& line,
                                       std::span<const Segment> segments, double lap_time_s) {
    if (segments.empty() || !std::isfinite(lap_time_s) || lap_time_s <= 0) return std::nullopt;
    // Serves as the length of the lap, so the segments must come in track order and the last one
    // must end at the line.
    const double length_m = segments.back().end_m;
    auto profile = lap_profile(lap, line, length_m);
    if (!profile) return std::nullopt;
    // With 90.08 s between the crossings and a lap time of 90.00 s the residual is 0.08 s, too
    // much for is_sure_of() to accept the first and the last segment.
    MeasuredLap measured{.line = line,
                         .profile = std::make_shared<const ReferenceTimes>(std::move(*profile)),
                         .residual_s = line.finish_s - line.start_s - lap_time_s};
    const Points own = points_between(lap, line.start_s, line.finish_s);
    const RacingLine racing_line = racing_line_of(own, segments, length_m);
    for (const Segment& segment : segments) {
        const BoundaryTimes times = segment_boundary_times(segment, *measured.profile);
        // The boundary times count from the line, but the samples have a clock of their own, hence
        // the added start.
        measured.segments.push_back(std::make_shared<const DrivenSegment>(DrivenSegment{
            segment_window_build(own, segment, line.start_s + times.start_s, line.start_s + times.end_s),
            times, racing_line}));
    }
    return measured;
}

void BestSegments::merge(const MeasuredLap& lap, std::int64_t lap_id) {
    slots.resize(lap.segments.size());
    // Must run forward: is_overshoot() looks at the slots behind this one, and those still hold
    // earlier laps. Run backward, it would compare the lap with segments of its own.
    for (std::size_t i = 0; i < slots.size(); ++i)
        if (lap.is_sure_of(i) && !is_overshoot(lap, slots, i)) offer(slots[i], {lap.segments[i], lap_id});
}

void BestSegments::merge(const BestSegments& other) {
    slots.resize(std::max(slots.size(), other.slots.size()));
    for (std::size_t i = 0; i < other.slots.size(); ++i) offer(slots[i], other.slots[i]);
}

double SegmentResult::loss_s() const {
    const auto& pickup = lap->observation.throttle_pickup;
    const double lost = delta_s() + lost_behind_s;
    if (!pickup || pickup->distance_m <= segment.end_m) return lost;
    const auto onward_s = [](const DrivenSegment& pass) {
        return pass.boundaries.way_out_s - pass.boundaries.end_s;
    };
    // If the pass took 4.30 s for the way out and the reference 4.10 s, 0.20 s is added. Time won
    // there is not set against the loss in the corner.
    return lost + std::max(onward_s(*lap) - onward_s(*reference), 0.0);
}

void segment_line_offsets(SegmentResult& result) {
    const auto& [trace, right] = result.reference->line;
    if (!trace) return;
    for (std::size_t i = 0; i < result.to_right.size(); ++i) {
        const auto& point = result.lap->observation.line_points[i];
        if (!point) continue;
        const auto distance = static_cast<float>(point->distance_m);
        const auto offset = trace->lateral_offset(point->position, distance);
        if (!offset) continue;
        if (right != 0) result.to_right[i] = right * double{*offset};
        const auto curvature = trace->signed_curvature_at(distance);
        // The sign of the curvature is the side to which the line bends, so an offset of the same
        // sign lies inside and the minus turns it outward. This works even where the right-hand
        // side is not clear.
        if (curvature && trace->is_curved_at(point->position, distance))
            result.to_outside[i] = -sign_of(*curvature) * double{*offset};
    }
}

void match_brake_onsets(SegmentResult& result) {
    const auto onsets = matched_brake_onsets(result.lap->observation, result.reference->observation);
    if (!onsets) return;
    // Replaces the pointer by a changed copy, since the same pass may also be held as a best
    // segment. An onset that is already in place needs no copy.
    const auto put = [](std::shared_ptr<const DrivenSegment>& pass, const SegmentObservation::Event& onset) {
        if (pass->observation.brake_onset->distance_m == onset.distance_m) return;
        auto matched = std::make_shared<DrivenSegment>(*pass);
        matched->observation.brake_onset = onset;
        pass = std::move(matched);
    };
    put(result.lap, onsets->lap);
    put(result.reference, onsets->reference);
}

}
