#pragma once
#include "base/result.h"
#include "coaching/segments/best_segments.h"

#include <deque>
#include <set>

namespace coaching {

struct LapTiming {
    std::int32_t lap = 0;  // the game's number
    LineCrossings line;
    std::vector<SegmentResult> segments;
    std::int64_t reference_lap_id = 0;
    double game_delta_s = 0, sum_s = 0, sample_delta_s = 0;
    double lap_residual_s = 0, reference_residual_s = 0;
};
void log_lap_segments(const LapTiming& timing);

// What the store knows about the segments of a track
struct StoredReference {
    double length_m = 0;
    TimingReference reference;
    BestSegments best;
};

// Keeps the samples of the lap that is driven, and holds each segment of it against its best copy so far.
class SegmentTimer {
public:
    // True: a boundary has moved, and all that was measured is gone.
    bool set_layout(std::span<const TimingCorner> corners, double length_m);
    void take(StoredReference stored);  // for the layout as it is
    // The laps so far say nothing about the next ones: another session, car or weather.
    void reset();
    void forget_references();  // the lap that is driven stays

    // Every tick, in the order of time
    void add(const TelemetryPoint& point);
    // He drives on from an earlier moment: what came behind it was never driven.
    void go_back(double to_s);
    // The game counts a lap a moment before or after its distance begins anew.
    void lap_ended(std::int32_t lap, double lap_time_s);
    // Once for each lap, when both have happened. The log says why when there is none.
    [[nodiscard]] std::optional<LapTiming> time_finished_lap();
    // Its segments may become the best ones.
    void lap_was_clean(std::int32_t lap, std::int64_t lap_id);

    [[nodiscard]] const std::vector<Segment>& segments() const { return segments_; }
    [[nodiscard]] double length_m() const { return length_m_; }
    [[nodiscard]] Points samples() const { return samples_; }               // of this lap and the one before
    [[nodiscard]] std::uint64_t generation() const { return generation_; }  // of the references
    [[nodiscard]] std::optional<std::int64_t> reference_lap_id() const;
    [[nodiscard]] std::shared_ptr<const ReferenceTimes> reference_times() const;  // null: no usable reference
    // The best copy, or else that of the reference lap. Null without a usable reference.
    [[nodiscard]] const DrivenSegment* reference_of(std::size_t segment) const;
    [[nodiscard]] std::optional<SegmentResult> compare(std::size_t segment,
                                                       std::shared_ptr<const DrivenSegment> pass) const;
    // Those that are among the best segments as they were driven; the store has only a coarser copy of them.
    [[nodiscard]] const std::set<std::int64_t>& merged_laps() const { return merged_laps_; }

private:
    struct EndedLap {
        std::int32_t number = 0;
        double lap_time_s = 0, told_at_s = 0;
    };
    struct Between {
        double from_s = 0, to_s = 0;
    };
    [[nodiscard]] Result<LapTiming> time_lap(const EndedLap& lap, Points samples);
    [[nodiscard]] bool is_repeated(std::size_t segment, double reference_s) const;
    void merge_pending_lap();

    std::vector<Segment> segments_;
    double length_m_ = 0;

    std::vector<TelemetryPoint> samples_;
    std::optional<double> lap_began_s_;  // the last sample before the line
    std::optional<Between> round_;       // the samples of the last lap, with one on either side
    std::optional<EndedLap> ended_;

    std::optional<TimingReference> reference_;
    BestSegments best_;
    std::set<std::int64_t> merged_laps_;
    std::deque<std::vector<std::optional<double>>> history_;  // the sure segment times of the last laps
    std::optional<std::pair<std::int32_t, MeasuredLap>> pending_;
    std::optional<std::pair<std::int32_t, std::int64_t>> merge_request_;  // number and id
    std::uint64_t generation_ = 0;
};

}
