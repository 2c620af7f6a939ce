#pragma once
#include "coaching/segments/lap_times.h"
#include "coaching/segments/observation.h"

#include <memory>

namespace coaching {

class ReferenceTrace;

// The path of one lap, and which side of it is the right one: the games do not agree on their axes.
struct RacingLine {
    std::shared_ptr<const ReferenceTrace> trace;  // null: too few samples
    int right = 0;                                // the sign of an offset to the right; 0: not clear
};

// One segment as it was driven on one lap. Never changes.
struct DrivenSegment {
    SegmentObservation observation;
    BoundaryTimes boundaries;  // since the line
    RacingLine line;
};

struct MeasuredLap {
    LineCrossings line;
    std::shared_ptr<const ReferenceTimes> profile;
    double residual_s = 0;  // by how much its samples make it longer than the game does
    std::vector<std::shared_ptr<const DrivenSegment>> segments;

    // When the line is in doubt, so are the segments on either side of it.
    [[nodiscard]] bool is_sure_of(std::size_t segment) const;
};
// None: its samples have a gap, or there are no segments.
[[nodiscard]] std::optional<MeasuredLap> measure_lap(Points lap, const LineCrossings& line,
                                                     std::span<const Segment> segments, double lap_time_s);

struct BestSegment {
    std::shared_ptr<const DrivenSegment> driven;  // null: there is none yet
    std::int64_t lap_id = 0;                      // 0: of a stored lap
};

// The fastest copy of every segment: together the optimal lap.
struct BestSegments {
    std::vector<BestSegment> slots;  // by segment

    void merge(const MeasuredLap& lap, std::int64_t lap_id);
    void merge(const BestSegments& other);
};

// The lap that stands in where there is no best segment, and by which metres ahead become seconds.
struct TimingReference {
    std::int64_t lap_id = 0;
    double lap_time_s = 0;
    std::optional<MeasuredLap> measured;  // none: it is of no use
};

// A pass held against the best one
struct SegmentResult {
    Segment segment;
    std::shared_ptr<const DrivenSegment> lap, reference;
    std::optional<std::int64_t> reference_lap;  // of the best segment; none: the reference lap stood in
    bool reliable = false, repeated = false;
    bool has_less_grip = false;  // than the best one had
    double lost_behind_s = 0;    // in the corners behind, by the braking for this one

    // Metres off the reference's line at entry, apex and exit; to the outside only where that bends
    std::array<std::optional<double>, 3> to_right, to_outside;

    [[nodiscard]] double time_s() const { return lap->boundaries.seconds(); }
    [[nodiscard]] double delta_s() const { return time_s() - reference->boundaries.seconds(); }
    // What the way through this corner cost: who is on the throttle only behind its end loses the time on the
    // way to the next one, and who brakes too late for a chicane loses it in the second half.
    [[nodiscard]] double loss_s() const;
};
void segment_line_offsets(SegmentResult& result);
// Both begin to brake where they did for the corner.
void match_brake_onsets(SegmentResult& result);

}
