/*
 * Turns the lap's trace into timed passes of corners, and those into verdicts, lines for the queue
 * and entries in the ledger. time_passes goes through the corners in lap order and leaves an open
 * pass where the time counts; judge_passes takes it up once the car has settled, compares it with
 * the reference, allows for grip and for linked corners, and hands it to judge_pass. The corner
 * records are the shared memory: faults, scatter, grip shares and baseline feed the next verdicts,
 * so the order in which they are read and updated matters. note_heard_lines ties advice to the lap
 * on which it was heard and opens the window in which its effect is measured. The corners must lie
 * in one vector in the order of the lap, as neighbours are found by their position in it.
 */
#include "base/statistics.h"
#include "coaching/practice/loop_state.h"

#include <algorithm>
#include <cmath>
#include <span>

// A pass is timed at the exit of its corner, and judged a second later.
namespace coaching {

namespace {

// A reference lap of 0 counts as none, so both cases fall back on the lap that the timer holds
// now.
std::optional<std::int64_t> reference_lap_of(const SegmentResult& result, const LoopTick& tick) {
    return result.reference_lap.value_or(0) != 0 ? result.reference_lap : tick.timer.reference_lap_id();
}

// ---- the line was heard -----------------------------------------------------------------------------------

void open_window(LoopFocus& focus, const CornerRecord& corner, std::uint64_t lap_epoch,
                 const LoopTick& tick) {
    // The driven segment is empty on purpose: only the reference side of the comparison is read
    // here.
    const auto reference = tick.timer.compare(corner.index, std::make_shared<const DrivenSegment>());
    std::vector<double> before = corner.valid_times();
    // Without a reference or an earlier valid time there is no "before" to measure a change
    // against, so no window is opened.
    if (!reference || before.empty()) return;
    // A snapshot: times, noise, fault count and reference are fixed as they stand when the line is
    // heard, since later passes alter the corner and the reference may be replaced.
    focus.open_windows.push_back(
        {.start_lap = lap_epoch,
         .before_times = std::move(before),
         .noise_s = corner.noise_s,
         .reference_delta_before_s = focus.last_reference_delta_s,
         .fault_before_count = static_cast<std::int64_t>(corner.fault_history.passes_with(focus.advice())),
         .reference_lap_id = reference_lap_of(*reference, tick),
         .reference_revision = static_cast<std::int64_t>(tick.timer.generation()),
         .reference_points = reference->reference->boundaries});
}

// ---- timing -----------------------------------------------------------------------------------------------

bool covers(const ReferenceTimes& trace, const Segment& segment) {
    // The end of the segment is not checked here: if the trace stops short of it, the loop simply
    // runs out and the answer is still true. time_passes asks only once the trace has reached the
    // end.
    const auto& points = trace.points;
    // The first point strictly beyond the start, so that its predecessor lies at or before it. If
    // there is no predecessor, the trace is empty or began inside the corner, and the entry time
    // would be unknown.
    auto point = std::ranges::upper_bound(points, segment.start_m, {}, &ReferenceTimes::Point::distance_m);
    if (point == points.begin()) return false;
    // The gaps that straddle start and end count as well, as the boundary times fall into them.
    // With a start at 100 m and points at 95 and 105, the first gap tested is those 10 m.
    for (; point != points.end() && std::prev(point)->distance_m < segment.end_m; ++point)
        if (point->distance_m - std::prev(point)->distance_m > widest_gap_m) return false;
    return true;
}

SegmentObservation observe(const CornerRecord& corner, const BoundaryTimes& times, const LoopTick& tick) {
    return segment_window_build(tick.timer.samples(), corner.segment, times.start_s, times.end_s);
}

// None when the timer has nothing to compare with; callers have to handle that.
std::optional<SegmentResult> compare(const CornerRecord& corner, const BoundaryTimes& times,
                                     const LoopTick& tick) {
    return tick.timer.compare(corner.index, std::make_shared<const DrivenSegment>(
                                                DrivenSegment{observe(corner, times, tick), times}));
}

// What he loses behind another car, or on a lap that does not count, says nothing of him. But how much he
// still lacks of what he was told shows there, too: who heard all of it once more would overdo it.
void note_what_is_left(CornerRecord& corner, const SegmentResult& pass) {
    const std::vector<SegmentCause> left = rule_causes(pass);
    // Only a cause with a delta can be called gone by its absence from this pass. The others stay
    // in the ranking, as such a pass does not disprove them.
    const auto is_gone = [&](const SegmentCause& cause) {
        return cause.delta && !find_cause(left, cause.advice);
    };
    std::erase_if(corner.ranked_causes, is_gone);
    if (corner.focus && is_gone(corner.focus->cause)) corner.active = false;
    // The focus is only ever scaled down here: a cause that asks for as much or more than before
    // is ignored, because a pass that does not count must not raise the demand.
    for (const SegmentCause& cause : left)
        if (LoopFocus* focus = corner.focus_on(cause.advice); focus && asks_for_less(cause, focus->cause))
            focus->show(cause);
}

// Off the track he may have found speed for the next corner, or a shorter way to it: no merit of his.
bool owes_it_to_cut(const CornerRecord& corner, const BoundaryTimes& times, const LoopTick& tick) {
    // A pass that cannot be compared is given up too. Otherwise it is suspect if it is on the
    // reference's pace, or quicker than his median by more than the noise: with a median of 10.0 s
    // and a noise of 0.1 s, 9.85 s is, while 9.95 s is not by this test. The median must still be
    // without this pass, so this runs before it is noted.
    const auto pass = compare(corner, times, tick);
    const auto usual_s = median(corner.valid_times());
    return !pass || pass->loss_s() <= on_pace_s || (usual_s && times.seconds() < *usual_s - corner.noise_s);
}

// Sorts a finished pass into timed, which leaves an open pass to be judged, or untimed, which at
// most corrects what is left of known causes. Either way the plan is made anew.
void time_pass(LoopState& loop, const LoopTick& tick, CornerRecord& corner) {
    const LoopLap& lap = loop.run.lap;
    const bool is_whole = covers(lap.trace, corner.segment);
    const BoundaryTimes times = segment_boundary_times(corner.segment, lap.trace);
    // An empty hindered_at compares as less than any number, so this is false when he was not
    // hindered.
    const bool was_hindered = loop.run.hindered_at >= times.start_s;
    if (is_whole && !lap.no_feedback && !was_hindered) {
        // Braking points are kept even from easy laps, and a pass without braking is stored as
        // none, so that it also takes its place among the recent ones.
        const auto onset = observe(corner, times, tick).brake_onset;
        keep_last(3, corner.onsets_m, onset ? std::optional(onset->distance_m) : std::nullopt);
    }
    // Only a pass that began after the cut uses it up. If the cut fell within this corner, it
    // stays set for the next one, which is where the gain would show.
    const bool is_behind_cut = loop.run.cut_at && *loop.run.cut_at < times.start_s;
    if (is_behind_cut) loop.run.cut_at.reset();
    // The comparison behind a cut comes last, so it is made only for a pass that would count
    // otherwise.
    if (is_whole && !lap.no_feedback && !was_hindered && !lap.is_easy && times.seconds() > 0
        && !(is_behind_cut && owes_it_to_cut(corner, times, tick))) {
        corner.note_timed_pass(times.seconds());
        // Whether the throttle is still closed at the exit is noted now, since judge_passes then
        // has to wait for the way out and read its time again.
        corner.open_pass = {loop.lap_epoch, loop.run.lap_number, times, tick.loop_active,
                            tick.frame.throttle <= accelerating};
    } else {
        corner.note_untimed_pass();  // the lesson goes on
        // The advice was heard, but could not be tried freely, so this lap must not count as one
        // on which he had it.
        if (was_hindered) corner.withdraw_heard_lap(loop.lap_epoch);
        // Being hindered is left out of this test on purpose: such a pass still shows how much of
        // the advice remains. Easy laps, pit laps and traces with gaps show nothing of the kind.
        const bool was_at_pace = is_whole && !lap.no_feedback && !lap.is_easy;
        if (const auto pass = was_at_pace ? compare(corner, times, tick) : std::nullopt)
            note_what_is_left(corner, *pass);
    }
    loop.replan = true;
}

// ---- judging ----------------------------------------------------------------------------------------------

std::vector<SegmentCause> faults_of(const SegmentResult& result, const LoopTick& tick) {
    // With a segment that starts at 62 s, faults from 57 s on are passed to faults_in_segment,
    // which makes the final choice.
    constexpr double approach_s = 5;  // a corner's approach may begin in the segment before
    std::vector<TechniqueFault> recent;
    std::ranges::copy_if(tick.faults, std::back_inserter(recent), [&](const TechniqueFault& fault) {
        return fault.at.time >= result.lap->boundaries.start_s - approach_s;
    });
    return faults_in_segment(recent, result);
}

// A race leaves room only for faults that are plain, or have been seen for a while.
bool may_be_coached(const SegmentCause& cause, const CornerRecord& corner, const LoopTick& tick) {
    if (is_muted(cause, tick) || !focus_kind_enabled(tick.coaching, cause.advice.action)) return false;
    // In a race, causes with a delta to the reference are dropped altogether. Those without one
    // need more than mild severity, or three valid times in this corner.
    return !is_racing(tick)
           || (!cause.delta && (cause.severity > Severity::mild || corner.valid_times().size() >= 3));
}

// Null when it is said at once
std::vector<CoachingMessage>* held_results(LoopRun& run, std::uint64_t pass_epoch, std::uint64_t lap_epoch) {
    // The finished laps are searched first, as a pass near the line may be judged when the next
    // lap has begun. The pointer leads into the run's own containers and holds only until they are
    // changed.
    if (const auto finished = run.finished_results.find(pass_epoch); finished != run.finished_results.end())
        return &finished->second;
    return run.lap.was_qualifying_lap && pass_epoch == lap_epoch ? &run.lap.results : nullptr;
}

// None if no line can be built for the feedback. A line that is built must carry its segment_loop,
// which is written to at once.
std::optional<CoachingMessage> line_of(const Feedback& feedback, const JudgedPass& pass,
                                       std::string_view category, const LoopTick& tick) {
    auto line = build_loop_feedback_line(feedback, pass, category, *tick.queue.texts, gearbox_of(tick));
    if (line) line->segment_loop->why_key = why_key_of(feedback, pass, tick.technique);
    return line;
}

bool wants_feedback(const SegmentCause& about, const LoopTick& tick) {
    return wants_feedback_after_corner(tick.coaching)
           && tick.topics.allows(record_kind_class(about), "loop_feedback");
}

// Of a race lap the largest change is told at the line.
void offer_for_summary(LoopState& loop, const LoopTick& tick, CornerRecord& corner, const JudgedPass& pass) {
    // Above this spread between his slowest and quickest valid time, a gain may be chance and is
    // not praised. A loss is still told.
    constexpr double erratic_s = 0.5;
    const auto planned = corner.planned.find(pass.open.lap_epoch);
    // Only passes of the running lap, in corners for which advice was planned on it, can enter its
    // summary.
    if (pass.open.lap_epoch != loop.lap_epoch || planned == corner.planned.end()) return;
    const LoopFocus* focus = corner.focus_on(planned->second);
    const auto gain_s = loop_verdict_threshold(corner, pass.result.time_s());
    auto& summary = loop.run.lap.summary;
    // Size decides, not sign: with 0.30 s stored, a loss of 0.42 s replaces it and a gain of 0.25
    // s does not. On a tie the earlier one stays.
    if (!focus || !gain_s || (summary && std::fabs(*gain_s) <= summary->first)) return;
    const std::vector<double> times = corner.valid_times();
    if (*gain_s > 0 && times.size() > 2 && std::ranges::max(times) - std::ranges::min(times) > erratic_s)
        return;
    const auto feedback = feedback_on(*focus, *gain_s, corner.ranked_causes);
    auto line = feedback ? line_of(*feedback, pass, "loop_summary", tick) : std::nullopt;
    if (!line) return;
    line->segment_loop->evidence.insert(0, "segment_time ");
    summary = {std::fabs(*gain_s), std::move(*line)};
}

// It has to be said before the next corner that the car is not in yet.
void address(CoachingMessage& line, const LoopState& loop, const LoopTick& tick, const CornerRecord& from,
             const OpenPass& pass) {
    // The position comes from the address, so the corner must be the element of loop.corners
    // itself; a copy would give a meaningless index.
    const std::size_t count = loop.corners.size(),
                      own = static_cast<std::size_t>(&from - loop.corners.data());
    const auto corner = [&](std::size_t ahead) -> const CornerRecord& {
        return loop.corners[(own + ahead) % count];
    };
    // Passing the end of the list adds a lap. With 10 corners, the third one after index 8 is
    // index 1, in the epoch after that of the pass.
    const auto epoch = [&](std::size_t ahead) { return pass.lap_epoch + (own + ahead) / count; };
    const auto approach = [&](std::size_t ahead) { return LapPlace{epoch(ahead), corner(ahead).approach_m}; };
    // Finds the first corner ahead whose approach the car has not reached. At the latest it stops
    // at the same corner one lap on, which is also the host on a track with a single corner.
    std::size_t host = 1;
    while (host < count && approach(host) <= car_place(loop, tick)) ++host;

    LoopLine& place = *line.segment_loop;
    place.verdict_at = tick.now;
    place.deadline = approach(host);
    place.deadline_segment = corner(host).id();
    // The car is already past the approach point of the corner before the host, so the line is
    // also given the end of that corner as its hold.
    if (host > 1) {
        place.hold = {epoch(host - 1), corner(host - 1).segment.end_m};
        loop_log.info("[LOOP] Result carried corner={} host_segment={} skipped={}", from.id(),
                      place.deadline_segment, host - 1);
    }
    line.segment_loop->evidence += fmt::format(
        " feedback_exit_t={:.9f} feedback_ready_t={:.9f} verdict_delay_s={:.9f} feedback_deadline={}:{}",
        pass.times.end_s, tick.frame.timestamp, tick.frame.timestamp - pass.times.end_s,
        place.deadline->lap_epoch, place.deadline->distance_m);
}

void tell(LoopState& loop, const LoopTick& tick, const CornerRecord& corner, const JudgedPass& pass,
          std::optional<Feedback> feedback) {
    std::vector<CoachingMessage>* held = held_results(loop.run, pass.open.lap_epoch, loop.lap_epoch);
    // With every corner coached, a focus without a verdict still gets a word when the pass was on
    // pace. This is left out in races and for results that are held back.
    if (!feedback && pass.coach_every_corner && !held && !is_racing(tick) && corner.focus
        && pass.result.loss_s() <= on_pace_s)
        feedback = {"loop.feedback.held", corner.focus->cause};
    auto line = feedback ? line_of(*feedback, pass, "loop_feedback", tick) : std::nullopt;
    // The line is tested first: it exists only where there is feedback, which makes the access to
    // its cause valid.
    if (!line || !tick.loop_active || !wants_feedback(feedback->about, tick)) return;
    address(*line, loop, tick, corner, pass.open);
    (held ? *held : loop.run.waiting_lines).push_back(std::move(*line));
}

std::vector<GripShare> grip_shares(const LoopState& loop) {
    std::vector<GripShare> shares;
    for (const CornerRecord& corner : loop.corners)
        if (corner.grip_share) shares.push_back(*corner.grip_share);
    return shares;
}

// None: in the wet, or where he came with a lesson, as long as too few corners tell how much there is. It may
// have begun to rain harder, or the track is colder than the last time.
std::optional<SegmentResult> allow_for_grip(SegmentResult result, const LoopState& loop,
                                            CornerRecord& corner) {
    // Stores the share of this pass and tells in one step whether there was one before. It has to
    // precede grip_shares, so that this corner is counted too. A pass that yields no share leaves
    // the next one a first pass again.
    const bool is_first_pass = !std::exchange(corner.grip_share, grip_share_of(result));
    const std::vector<GripShare> shares = grip_shares(loop);
    // A track with fewer corners than this could never gather enough shares, so a corner with a
    // focus does not wait for them there.
    const bool can_tell = loop.corners.size() >= fewest_for_grip;
    const bool may_differ = result.lap->observation.wet || (corner.focus && can_tell);
    // Only a first pass is dropped for want of evidence. Later ones are judged with whatever is
    // known, or a wet session might go without verdicts.
    if (is_first_pass && may_differ && shares.size() < fewest_for_grip) return std::nullopt;
    const auto left = lost_grip(shares);
    corner.had_less_grip = left.has_value();
    return left ? with_grip(std::move(result), *left) : result;
}

// Little grip costs time in every corner. Where it cost no more than elsewhere, a throttle a few metres later
// than on a lucky best pass is not to blame.
bool owes_loss_to_grip(const LoopState& loop, const SegmentResult& result) {
    // The median share of time lost in all corners is scaled to this one: 0.02 of a 10 s reference
    // makes 0.2 s, so of a loss of 0.25 s only 0.05 s is left to compare with on_pace_s. A
    // negative median counts as zero, so being quick elsewhere does not add to the loss.
    // judge_pass stores this corner's own share before it asks.
    if (!result.has_less_grip) return false;
    std::vector<double> shares;
    for (const CornerRecord& corner : loop.corners)
        if (corner.lost_share) shares.push_back(*corner.lost_share);
    const double usual_s = median(std::move(shares)).value_or(0) * result.reference->boundaries.seconds();
    return result.loss_s() - std::max(usual_s, 0.0) <= on_pace_s;
}

// The pointers lead into loop.corners and hold only while that vector is not resized.
std::vector<const Scatter*> scatter_everywhere(const LoopState& loop) {
    std::vector<const Scatter*> all;
    for (const CornerRecord& corner : loop.corners) all.push_back(&corner.scatter);
    return all;
}

// ---- chicanes ---------------------------------------------------------------------------------------------

// Those that follow so closely that the best pass was never flat out on the way to them. Who brakes too late
// for the first one may even be quicker there: he pays for it in these.
std::span<CornerRecord> linked_behind(LoopState& loop, const LoopTick& tick, const CornerRecord& corner) {
    // At most two corners behind this one are linked, and the chain does not run across the line
    // into the next lap.
    constexpr std::ptrdiff_t most = 2;
    constexpr float full = 0.95F;
    const auto has_a_straight = [&](const CornerRecord& next) {
        const DrivenSegment* best = tick.timer.reference_of(next.index);
        // A corner without a reference counts as having a straight and ends the chain. So
        // reference_of is not null for any linked corner, which add_what_followed relies on.
        return !best || std::ranges::any_of(best->observation.context, [&](const PedalSample& sample) {
            return sample.distance_m >= next.segment.start_m && sample.distance_m < next.segment.apex_m
                   && sample.throttle >= full;
        });
    };
    // Needs the element of loop.corners itself, as its place is worked out from its address.
    const auto first = loop.corners.begin() + (&corner - loop.corners.data()) + 1;
    const auto last = first + std::min(most, loop.corners.end() - first);
    return {first, std::find_if(first, last, has_a_straight)};
}

// True while the last linked corner has yet to be timed on this lap, so the first one has to wait
// for it. Once the lap is over there is no more waiting.
bool is_among(std::span<const CornerRecord> linked, const OpenPass& pass, const LoopState& loop) {
    return pass.lap_epoch == loop.lap_epoch && !linked.empty() && linked.back().timed_epoch != loop.lap_epoch;
}

// Only the braking for the first one reaches so far.
void add_what_followed(SegmentResult& result, OpenPass& open, const CornerRecord& corner,
                       std::span<CornerRecord> linked, const LoopState& loop, const LoopTick& tick) {
    if (linked.empty()) return;
    const std::vector<SegmentCause> causes = rule_causes(result);
    // Late braking that his usual scatter explains is no cause, and so must not be charged with
    // time lost farther on.
    const SegmentCause* late = find_cause(causes, {LoopAction::brake_earlier});
    const bool is_late = late && !corner.scatter.explains(*late, scatter_everywhere(loop));
    const bool is_practised = corner.focus && corner.focus->advice().action == LoopAction::brake_earlier;
    for (CornerRecord& next : linked) {
        // The sum ends at the first linked corner without an open pass from the same lap, as its
        // time cannot be set against this one.
        if (!next.open_pass || next.open_pass->lap_epoch != open.lap_epoch) return;
        const double seconds = next.open_pass->times.seconds();
        // If he braked too late, a linked corner driven in 6.4 s against 6.1 s in the reference
        // adds 0.3 s to the loss. If he did not, but is practising to brake earlier, the gain over
        // his own baseline is added instead; an empty baseline adds nothing.
        if (is_late)
            result.lost_behind_s += seconds - tick.timer.reference_of(next.index)->boundaries.seconds();
        else if (is_practised)
            open.gained_behind_s +=
                median({next.baseline.begin(), next.baseline.end()}).value_or(seconds) - seconds;
    }
}

// ---- the verdict ------------------------------------------------------------------------------------------

void judge_pass(LoopState& loop, const LoopTick& tick, CornerRecord& corner, const OpenPass& open,
                const SegmentResult& result, std::span<CornerRecord> linked) {
    // The steps depend on each other. Faults are noted before the causes are ranked by their
    // history, the ledger sees the causes before those that may not be coached are removed, and
    // the verdict comes when the record is up to date.
    std::vector<SegmentCause> faults = faults_of(result, tick);
    const JudgedPass pass{open, result, reference_lap_of(result, tick), advice_of(faults),
                          tick.queue.segment_loop.settings.coach_every_corner};
    corner.note_faults(pass.faults);
    corner.ranked_causes = rank_causes(result, std::move(faults), corner.fault_history,
                                       corner.focus ? std::optional(corner.focus->advice()) : std::nullopt);
    const std::vector<const Scatter*> everywhere = scatter_everywhere(loop);
    // Braking too late is not excused by the scatter of other corners, as it is given none to look
    // at. Other causes are weighed against that of the whole track.
    std::erase_if(corner.ranked_causes, [&](const SegmentCause& cause) {
        const bool is_urgent = cause.advice.action == LoopAction::brake_earlier;
        return corner.scatter.explains(cause, is_urgent ? std::span<const Scatter* const>() : everywhere);
    });
    // Added only after the test above, or this pass would help to explain itself away.
    corner.scatter.add(cause_evidence(result));
    // Set by a corner before this one in the chain, whose late braking has already been charged
    // with the time lost here. Its causes are dropped and the ledger is given no loss, so that
    // nothing is counted twice.
    const bool is_excused = corner.excused_epoch == open.lap_epoch;
    if (is_excused) corner.ranked_causes.clear();
    if (result.lost_behind_s > 0 && find_cause(corner.ranked_causes, {LoopAction::brake_earlier}))
        for (CornerRecord& next : linked) next.excused_epoch = open.lap_epoch;
    loop.ledger.note_pass(corner, is_excused ? 0 : result.loss_s(), corner.ranked_causes);
    // Must be stored before owes_loss_to_grip, which takes the median over the corners including
    // this one.
    corner.lost_share = result.delta_s() / result.reference->boundaries.seconds();
    const bool is_by_grip = owes_loss_to_grip(loop, result);
    std::erase_if(corner.ranked_causes, [&](const SegmentCause& cause) {
        return (is_by_grip && cause.advice.action == LoopAction::throttle_earlier)
               || !may_be_coached(cause, corner, tick);
    });
    keep_last(3, corner.causes_lately, advice_of(corner.ranked_causes));
    const auto &gear = result.lap->observation.apex_gear,
               &best_gear = result.reference->observation.apex_gear;
    // Both gears must be known. A pass with an unknown gear sets the count back to 0, just like
    // one in the same gear, so it counts passes in a row.
    const bool is_another = gear && best_gear && gear != best_gear;
    corner.passes_in_another_gear = is_another ? corner.passes_in_another_gear + 1 : 0;
    corner.has_been_judged = true;
    if (is_racing(tick)) offer_for_summary(loop, tick, corner, pass);

    Judgement judgement = judge_segment_pass(corner, pass, loop.ledger.history(), loop.clock);
    // Closed before tell, so that feedback about a held corner can only refer to a focus that is
    // still there.
    for (const auto& [focus, outcome] : judgement.closed) close_focus(loop, tick, corner, focus, outcome);
    if (judgement.wants_explaining && tick.queue.segment_loop.explains_why)
        tick.queue.request_why_line(loop_key("why", *judgement.wants_explaining));
    tell(loop, tick, corner, pass, std::move(judgement.feedback));
}

// How late he is on the throttle, and what that costs, shows only there.
bool is_on_way_out(const LoopState& loop, const CornerRecord& corner) {
    // The corner must have an open pass. A new lap ends the wait even if the way out was not
    // reached, as the distance then starts again.
    return corner.open_pass->was_off_throttle && corner.open_pass->lap_epoch == loop.lap_epoch
           && loop.run.last_point->distance_m < corner.segment.way_out_m;
}

}

bool has_lost_grip_since(const LoopState& loop, const CornerRecord& corner) {
    constexpr double plainly = 0.965;  // who is not steady seems to have a little less on most laps
    // A corner whose last pass was already judged with less grip has nothing new to learn, so it
    // answers no.
    const auto left = corner.had_less_grip ? std::nullopt : lost_grip(grip_shares(loop));
    return left && left->speed < plainly;
}

// Matches what the queue reports as heard with what was offered. The lap must be the same: a line
// heard on an earlier lap does not confirm a newer offer.
void note_heard_lines(LoopState& loop, const LoopTick& tick) {
    const auto& heard = tick.queue.segment_loop.memory.heard;
    for (CornerRecord& corner : loop.corners) {
        if (!corner.offered || corner.offered->heard) continue;
        const auto last = heard.find(corner.id());
        if (last == heard.end() || last->second != corner.offered->lap_epoch) continue;
        // Set before the rest, so that each offer is counted once although this runs again on
        // later ticks.
        corner.offered->heard = loop.replan = true;
        // A line without advice of its own is counted under apex_gear, but opens no window and is
        // not entered in the run's record of advice told.
        ++corner.times_told[corner.offered->advice.value_or(Advice{LoopAction::apex_gear})];
        if (corner.offered->advice) loop.run.told[counted_as(*corner.offered->advice)].insert(last->second);
        LoopFocus* focus = corner.offered->advice ? corner.focus_on(*corner.offered->advice) : nullptr;
        if (!focus) continue;
        focus->heard_laps[last->second] = focus->now(loop.clock);
        open_window(*focus, corner, last->second, tick);
    }
}

void time_passes(LoopState& loop, const LoopTick& tick) {
    const auto& trace = loop.run.lap.trace.points;
    for (CornerRecord& corner : loop.corners) {
        // Corners come in lap order, so the first one whose end is not reached ends the search.
        if (trace.empty() || trace.back().distance_m < corner.segment.end_m) return;
        // One timing per corner and lap. A pass still waiting for its verdict is not overwritten.
        if (corner.open_pass || corner.timed_epoch == loop.lap_epoch) continue;
        // Before the first pass of the lap changes any record, all of them are copied; the empty
        // copy also serves as the sign that the ledger's lap has not begun. The copy has to
        // precede timed_epoch, or it would show this corner as already timed.
        if (loop.run.lap.corners_before.empty()) {
            loop.run.lap.corners_before = loop.corners;
            loop.ledger.begin_lap();
        }
        corner.timed_epoch = loop.lap_epoch;
        time_pass(loop, tick, corner);
    }
}

void judge_passes(LoopState& loop, const LoopTick& tick) {
    constexpr double settling_s = 1;
    for (CornerRecord& corner : loop.corners) {
        // A pass waits until a second after its exit, until the way out is driven if he was off
        // the throttle, and while a kerb visit in this corner is still open, as each may still
        // change the verdict.
        if (!corner.open_pass || tick.frame.timestamp < corner.open_pass->times.end_s + settling_s
            || is_on_way_out(loop, corner) || tick.technique.kerb_visit_open(*corner.segment.corner_number))
            continue;
        const std::span<CornerRecord> linked = linked_behind(loop, tick, corner);
        if (is_among(linked, *corner.open_pass, loop)) continue;
        // Taken out before anything can fail, so that a pass without a comparison is dropped and
        // not tried again on every tick.
        OpenPass open = *std::exchange(corner.open_pass, std::nullopt);
        // At the exit the trace did not yet reach the end of the way out. It is read again only on
        // the same lap, since the trace of a new lap knows nothing of this corner.
        if (open.was_off_throttle && open.lap_epoch == loop.lap_epoch)
            open.times.way_out_s = segment_boundary_times(corner.segment, loop.run.lap.trace).way_out_s;
        auto result = compare(corner, open.times, tick);
        if (result) result = allow_for_grip(std::move(*result), loop, corner);
        if (result) {
            add_what_followed(*result, open, corner, linked, loop, tick);
            judge_pass(loop, tick, corner, open, *result, linked);
        }
        // Added after the verdict, so that a pass is not measured against a baseline that contains
        // it. It needs no comparison, but the coach must have been active when the pass was timed.
        if (open.loop_was_active) keep_last(3, corner.baseline, open.times.seconds());
        loop.replan = true;
    }
}

// True while the driver, having heard the advice for this very lap, can still expect a verdict on
// it at once. Results held until a lap is over do not count, nor does a pass for which there is no
// threshold or whose feedback is switched off.
bool owes_result(const LoopState& loop, const LoopTick& tick, const CornerRecord& corner) {
    const std::optional<OpenPass>& pass = corner.open_pass;
    if (!pass || !corner.focus || !corner.was_offered_for(pass->lap_epoch) || !corner.offered->heard)
        return false;
    const bool is_held =
        loop.run.lap.was_qualifying_lap || loop.run.finished_results.contains(pass->lap_epoch);
    return !is_held && loop_verdict_threshold(corner, pass->times.seconds())
           && wants_feedback(corner.focus->cause, tick);
}

}
