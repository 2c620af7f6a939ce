/*
 * Times the segments of each finished lap against a reference lap and the best segments so far.
 * Samples come in through add, which notices when the distance wraps, while lap_ended brings the
 * game's own count; time_finished_lap waits until the two agree or too much time has passed. The
 * measured lap then stays pending until lap_was_clean names it, and only then joins the best
 * segments. History, best segments and reference are all indexed by the current segments, so a
 * change of layout drops them together.
 */
#include "coaching/segments/timer.h"

#include "base/log.h"
#include "coaching/segments/arrival.h"
#include "coaching/segments/optional_text.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

namespace coaching {

namespace {

constexpr LogTarget log{"corvex_lumora_lib::coaching::segment_timing"};
constexpr double same_crossing_s = 5;  // between the game's count and the distance

}

bool SegmentTimer::set_layout(std::span<const TimingCorner> corners, double length_m) {
    std::vector<Segment> segments = rebuild_segments(corners, length_m);
    const bool same =
        length_m == length_m_ && std::ranges::equal(segments, segments_, &Segment::has_bounds_of);
    // The new segments are stored even when the bounds are the same, since names may differ. They
    // have to be in place before forget_references, which takes its number of slots from them.
    segments_ = std::move(segments);
    length_m_ = length_m;
    if (!same) forget_references();
    return !same;
}

void SegmentTimer::take(StoredReference stored) {
    // A reference that could not be measured does not replace one that was. Its best segments are
    // merged in either case.
    const bool would_lose_times = reference_times() && !stored.reference.measured;
    if (!would_lose_times) reference_ = std::move(stored.reference);
    best_.merge(stored.best);
}

void SegmentTimer::forget_references() {
    ++generation_;
    reference_.reset();
    best_.slots.assign(segments_.size(), {});
    merged_laps_.clear();
    history_.clear();
    pending_.reset();
    merge_request_.reset();
}

// Unlike forget_references alone, this also drops the samples and whatever is known of the lap in
// progress.
void SegmentTimer::reset() {
    forget_references();
    samples_.clear();
    lap_began_s_.reset();
    round_.reset();
    ended_.reset();
}

void SegmentTimer::add(const TelemetryPoint& point) {
    constexpr std::size_t most = 100'000;  // a car left standing
    if (samples_.size() >= most) samples_.clear();
    if (samples_.empty()) return samples_.push_back(point);
    // A copy, because push_back may move the samples to other memory.
    const TelemetryPoint before = samples_.back();
    if (point.time_s <= before.time_s) return;  // a game's clock stands still for a tick, and in a pause
    samples_.push_back(point);
    // Only a fall of more than half the lap counts as crossing the line: on 5000 m, 4990 to 10
    // does, while rolling back from 300 to 290 does not. With no length known, widest_gap_m is the
    // limit.
    if (before.distance_m - point.distance_m <= std::max(length_m_ / 2, widest_gap_m)) return;
    round_ = {lap_began_s_.value_or(samples_.front().time_s), point.time_s};
    // The next lap begins with the last sample before the line, not the first one after it, so
    // that its samples show both crossings. Those older than the finished round are then no longer
    // needed.
    lap_began_s_ = before.time_s;
    samples_.erase(samples_.begin(),
                   std::ranges::lower_bound(samples_, round_->from_s, {}, &TelemetryPoint::time_s));
}

// Samples from to_s on have to go, or add would turn away the new ones until the clock had passed
// the old. References, best segments and history stay.
void SegmentTimer::go_back(double to_s) {
    std::erase_if(samples_, [&](const TelemetryPoint& point) { return point.time_s >= to_s; });
    // An empty optional compares as less than any value, so this is false when no start is known.
    if (lap_began_s_ >= to_s) lap_began_s_.reset();
    round_.reset();
    ended_.reset();
    pending_.reset();  // its number may come again, for a lap that is not of one piece
    merge_request_.reset();
}

void SegmentTimer::lap_ended(std::int32_t lap, double lap_time_s) {
    ended_ = {lap, lap_time_s, samples_.empty() ? 0 : samples_.back().time_s};
}

std::optional<LapTiming> SegmentTimer::time_finished_lap() {
    if (!ended_ || samples_.empty()) return std::nullopt;
    const bool came_round = round_ && std::fabs(round_->to_s - ended_->told_at_s) <= same_crossing_s;
    // Told at 100 s, a wrap at 101.2 s belongs to this lap. Without one the call comes back empty
    // until the samples pass 105 s; after that the lap is given up and goes on without points.
    if (!came_round && samples_.back().time_s - ended_->told_at_s <= same_crossing_s) return std::nullopt;
    const EndedLap lap = *std::exchange(ended_, std::nullopt);
    // points_between leaves out its end, so the end is moved up by the smallest step. Otherwise
    // the first sample after the line would be missing, and with it the second crossing.
    const Points own = came_round
                           ? points_between(samples_, round_->from_s, std::nextafter(round_->to_s, INFINITY))
                           : Points();
    round_.reset();
    Result<LapTiming> timing = time_lap(lap, own);
    // Merged only after timing, so that the lap is not compared with its own segments. This runs
    // even if timing failed, as a lap without a reference may still have been measured.
    merge_pending_lap();
    if (timing) return std::move(*timing);
    log.info("[SEGMENTS] lap={} unavailable: {}", lap.number, timing.error().text);
    return std::nullopt;
}

Result<LapTiming> SegmentTimer::time_lap(const EndedLap& lap, Points samples) {
    constexpr std::size_t laps_remembered = 5;
    const auto line = lap_line_crossings(samples, length_m_);
    if (!line) return fail("missing crossings");
    if (history_.size() == laps_remembered) history_.pop_front();
    // The row is added before measuring, so a lap that cannot be measured still takes one of the
    // five places, with nothing in it.
    auto& times = history_.emplace_back(segments_.size());
    auto found = measure_lap(samples, *line, segments_, lap.lap_time_s);
    if (!found) return fail("incomplete distance/time coverage or unavailable geometry");
    // Kept before the reference is looked at, so that the first laps can supply best segments too.
    // It replaces a lap still waiting from before.
    const MeasuredLap& measured = pending_.emplace(lap.number, std::move(*found)).second;
    for (std::size_t i = 0; i < times.size(); ++i)
        if (measured.is_sure_of(i)) times[i] = measured.segments[i]->boundaries.seconds();

    const double duration_s = line->finish_s - line->start_s;
    if (!reference_) return fail("no reference lap");
    if (!reference_->measured) {
        log.info(
            "[SEGMENTS] lap={} reference={} sample_duration={:.6f}s lap_residual={:+.6f}s "
            "reference_residual=unavailable sample_sum_check=unavailable (reference crossing/coverage "
            "missing)",
            lap.number, reference_->lap_id, duration_s, measured.residual_s);
        return fail("reference boundary coverage unavailable");
    }
    LapTiming timing{.lap = lap.number,
                     .line = *line,
                     .reference_lap_id = reference_->lap_id,
                     .game_delta_s = lap.lap_time_s - reference_->lap_time_s,
                     .sample_delta_s = duration_s,
                     .lap_residual_s = measured.residual_s,
                     .reference_residual_s = reference_->measured->residual_s};
    // sample_delta_s starts as the whole lap and loses each reference time: 90.5 s less 30, 40 and
    // 20 s leaves 0.5 s. The single deltas must add up to the same within a millisecond.
    // game_delta_s may differ, as it compares with one lap and not with the best segments.
    for (std::size_t i = 0; i < segments_.size(); ++i) {
        SegmentResult& result = timing.segments.emplace_back(compare(i, measured.segments[i]).value());
        const double reference_s = result.reference->boundaries.seconds();
        // compare calls a result reliable when a best segment exists; here this lap must be sure
        // of it as well. is_repeated comes after, because only a reliable result can be a repeated
        // one.
        result.reliable = result.reliable && measured.is_sure_of(i);
        result.repeated = result.reliable && is_repeated(i, reference_s);
        timing.sum_s += result.delta_s();
        timing.sample_delta_s -= reference_s;
    }
    if (std::fabs(timing.sum_s - timing.sample_delta_s) > 0.001)
        return fail("segment sum differs from sample-measured lap delta");
    return timing;
}

// Three of the last five laps, this one included, must be more than 0.1 s slower. Against 20.0 s,
// times of 20.15, 20.3, 20.05, 20.2 and 19.9 s are enough. A time left unset does not count as
// slow.
bool SegmentTimer::is_repeated(std::size_t segment, double reference_s) const {
    constexpr double slower_s = 0.1;
    return std::ranges::count_if(history_,
                                 [&](const auto& times) { return times[segment] > reference_s + slower_s; })
           >= 3;
}

// The word may come before or after the lap is timed. The request is kept, and whichever comes
// second does the merge.
void SegmentTimer::lap_was_clean(std::int32_t lap, std::int64_t lap_id) {
    merge_request_ = {lap, lap_id};
    merge_pending_lap();
}

void SegmentTimer::merge_pending_lap() {
    // The numbers must match, so that a lap is not merged on the word about another one.
    if (!merge_request_ || !pending_ || pending_->first != merge_request_->first) return;
    best_.merge(pending_->second, merge_request_->second);
    merged_laps_.insert(merge_request_->second);
    pending_.reset();
    merge_request_.reset();
}

std::optional<std::int64_t> SegmentTimer::reference_lap_id() const {
    return reference_ ? std::optional(reference_->lap_id) : std::nullopt;
}

std::shared_ptr<const ReferenceTimes> SegmentTimer::reference_times() const {
    return reference_ && reference_->measured ? reference_->measured->profile : nullptr;
}

// The best segment goes before that of the reference lap, yet without a measured reference lap
// there is none at all. The pointer is borrowed and holds only until the references change.
const DrivenSegment* SegmentTimer::reference_of(std::size_t segment) const {
    if (!reference_ || !reference_->measured) return nullptr;
    const auto& best = best_.slots[segment].driven;
    return best ? best.get() : reference_->measured->segments[segment].get();
}

std::optional<SegmentResult> SegmentTimer::compare(std::size_t segment,
                                                   std::shared_ptr<const DrivenSegment> pass) const {
    if (!reference_of(segment)) return std::nullopt;
    const auto& [best, lap_id] = best_.slots[segment];
    // The result shares ownership of both passes, so it outlives a later merge. reference_lap
    // stays empty when the reference lap itself had to serve, and the result is then not reliable.
    SegmentResult result{.segment = segments_[segment],
                         .lap = std::move(pass),
                         .reference = best ? best : reference_->measured->segments[segment],
                         .reference_lap = best ? std::optional(lap_id) : std::nullopt,
                         .reliable = best != nullptr};
    segment_line_offsets(result);
    match_brake_onsets(result);
    return with_arrival(std::move(result));
}

// Writes the segments with the greatest loss first, by sorting pointers into timing, whose own
// order stays. The way to the line has no corner number and shows as T0. At least one segment is
// needed, as the first one is read for the summary.
void log_lap_segments(const LapTiming& timing) {
    std::vector<const SegmentResult*> by_loss;
    for (const SegmentResult& result : timing.segments) by_loss.push_back(&result);
    std::ranges::stable_sort(by_loss, std::greater(), &SegmentResult::delta_s);
    std::vector<std::string> texts;
    for (const SegmentResult* result : by_loss)
        texts.push_back(
            fmt::format("T{} {} time={:.3f}s delta={:+.3f}s repeated={} reliable={} boundaries=[{:.3f}] "
                        "reference=[{:.3f}] "
                        "reference_lap={} reference_time={:.6f}s",
                        result->segment.corner_number.value_or(0), result->segment.name, result->time_s(),
                        result->delta_s(), result->repeated, result->reliable,
                        fmt::join(result->lap->boundaries.all(), ", "),
                        fmt::join(result->reference->boundaries.all(), ", "),
                        optional_text(result->reference_lap), result->reference->boundaries.seconds()));
    log.info(
        "[SEGMENTS] lap={} reference={} count={} sum={:+.6f}s game_delta={:+.6f}s sample_delta={:+.6f}s "
        "optimal_sum_error={:.6f}s lap_residual={:+.6f}s reference_residual={:+.6f}s endpoints_reliable={} "
        "segments=[{}]",
        timing.lap, timing.reference_lap_id, texts.size(), timing.sum_s, timing.game_delta_s,
        timing.sample_delta_s, std::fabs(timing.sum_s - timing.sample_delta_s), timing.lap_residual_s,
        timing.reference_residual_s, timing.segments.front().reliable, fmt::join(texts, "; "));
}

}
