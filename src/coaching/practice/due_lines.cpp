/*
 * Decides on each tick whether a prepared line has to be spoken now, and logs once a lap what
 * became of each corner's line. The first due line is taken, a guest on the same straight may go
 * before it, and the chosen one is noted at its corner before it is pushed to the queue. The
 * coverage log later reads that note together with the plan and the queue's refusals. Lines must
 * carry a target, which is read here without a check.
 */
#include "coaching/practice/loop_state.h"

#include <algorithm>

// A planned line is offered at the last moment, so that it is fresh in the driver's mind at the brake point.
namespace coaching {

namespace {

// The result points into the plan, so it holds only until the plan is changed. Null means that
// nothing is planned for this corner on this lap.
const PlannedCorner* plan_entry(const LoopChannel& channel, std::int16_t segment, std::uint64_t lap_epoch) {
    const auto entry = std::ranges::find_if(channel.plan, [&](const PlannedCorner& corner) {
        return corner.segment == segment && corner.lap_epoch == lap_epoch;
    });
    return entry == channel.plan.end() ? nullptr : &*entry;
}

// In a race nobody knows whether he drives past the pits. Where there is time behind them, the line waits.
bool may_still_come_in(const CoachingMessage& line, const LapPlace& car, const LoopTick& tick) {
    const ApproachTarget& way = *line.segment_loop->target;
    // Only a way that runs from one lap into the next is held back here.
    if (!tick.pit_entry_m || !is_racing(tick) || way.start.lap_epoch == way.end.lap_epoch) return false;
    const LapPlace entry{way.start.lap_epoch, *tick.pit_entry_m};
    // Waiting ends once the car is past the entry, or when even the shortest wording would not fit
    // behind it. With 4 s from there to the end, a line of 3 s waits, while one of 5 s may be
    // spoken at once.
    return car <= entry && tick.queue.shortest_line_seconds(line) <= way.times->between(entry, way.end);
}

bool may_be_offered(const CoachingMessage& line, const LoopState& loop, const LoopTick& tick) {
    const ApproachTarget& target = *line.segment_loop->target;
    if (line.text.empty() || !target.contains(car_place(loop, tick))) return false;
    if (loop.run.lap.is_after_race) return false;
    // No lap follows the last one, so a line for a corner of another lap has no use.
    if (tick.last_lap && target.lap_epoch != loop.lap_epoch) return false;
    if (may_still_come_in(line, car_place(loop, tick), tick)) return false;
    const PlannedCorner* entry = plan_entry(tick.queue.segment_loop, target.segment, target.lap_epoch);
    return entry && entry->open;
}

// The latest moment that still leaves room: a line of 3 s with 0.5 s behind it is due once 4.5 s
// or less are left. Until then it stays back and can still be replanned.
bool is_due(const CoachingMessage& line, const LoopState& loop, const LoopTick& tick) {
    constexpr double lead_s = 1;
    const ApproachTarget& target = *line.segment_loop->target;
    return may_be_offered(line, loop, tick)
           && target.seconds_left(car_place(loop, tick))
                  <= tick.queue.estimated_line_seconds(line) + target.behind_line_s() + lead_s;
}

// What a gear call on its own would be in the way of; empty: nothing.
std::string_view crowded_out_by(const CoachingMessage& call, const LoopState& loop, const LoopTick& tick) {
    constexpr double breath_s = 0.7;
    const LoopChannel& channel = tick.queue.segment_loop;
    const double speech_s = tick.queue.estimated_line_seconds(call);
    // A call that no longer fits before its own target is reported under the same word as an owed
    // result.
    if (channel.owes_result || speech_s > call.segment_loop->target->seconds_left(car_place(loop, tick)))
        return "result";
    // Open lines still ahead go first, but other gear calls do not count. A call of 1.2 s, the
    // pause of 0.7 s and a next line of 2.5 s need 4.4 s, so with 4 s to that line's approach the
    // call is dropped.
    const bool delays_another = std::ranges::any_of(channel.plan, [&](const PlannedCorner& next) {
        return next.open && !next.gear_call && next.approach > car_place(loop, tick)
               && speech_s + breath_s + next.speech_s
                      > channel.times->between(car_place(loop, tick), next.approach);
    });
    return delays_another ? "next cause" : "";
}

void offer(const CoachingMessage& line, LoopState& loop, const LoopTick& tick) {
    const std::int16_t segment = line.segment_loop->target->segment;
    const std::uint64_t lap_epoch = line.segment_loop->target->lap_epoch;
    // The target's corner must be among the loop's corners, as the search result is used
    // unchecked.
    CornerRecord& corner = *std::ranges::find(loop.corners, segment, &CornerRecord::id);
    const auto planned = corner.planned.find(lap_epoch);
    // A corner without planned advice for this lap can only have a gear call.
    const bool only_gear = planned == corner.planned.end();
    if (const std::string_view other = only_gear ? crowded_out_by(line, loop, tick) : ""; !other.empty()) {
        // The same call stays due over several ticks; remembering the last one skipped keeps it
        // from being logged each time.
        if (const std::pair call(segment, lap_epoch); std::exchange(loop.run.skipped_gear_call, call) != call)
            loop_log.info("[LOOP] CVX-6327 gear call skipped for {} segment={} epoch={}", other, segment,
                          lap_epoch);
        return;
    }
    const LoopFocus* focus = only_gear ? nullptr : corner.focus_on(planned->second);
    if (is_held_up(tick) && focus && focus->cause.delta) return;  // he cannot do it behind that car
    // Noted before the push and kept if the queue refuses. Being offered does not mean being
    // heard: that flag starts as false.
    corner.offered = {lap_epoch, only_gear ? std::nullopt : std::optional(planned->second),
                      line.segment_loop->target->start};
    loop.replan = true;
    if (tick.queue.push(line, tick.now)) return;
    auto& refusal = tick.queue.segment_loop.memory.refused[segment];
    // A more exact reason already noted for this lap is kept; the general word only fills the gap.
    if (refusal.first != lap_epoch || refusal.second.empty()) refusal = {lap_epoch, "refused"};
}

// The first match wins, so the order matters: a line refused at first but heard on a later try is
// reported as played, and a refusal outranks a closed plan entry.
std::string_view status_of(const CornerRecord& corner, std::uint64_t lap_epoch, const LoopChannel& channel) {
    const auto refused = channel.memory.refused.find(corner.id());
    const PlannedCorner* entry = plan_entry(channel, corner.id(), lap_epoch);
    if (corner.was_offered_for(lap_epoch) && corner.offered->heard) return "played";
    if (refused != channel.memory.refused.end() && refused->second.first == lap_epoch)
        return refused->second.second;
    if (entry && !entry->open) return "loop_corner_cap";
    if (corner.was_offered_for(lap_epoch)) return "before_not_started_by_brake_point";
    return corner.active ? "not_scheduled_before_brake_point" : "no_actionable_loss_and_cause";
}

}

void offer_due_lines(LoopState& loop, const LoopTick& tick) {
    const std::vector<PreparedLine>& lines = tick.queue.prepared_lines();
    const auto due = std::ranges::find_if(
        lines, [&](const PreparedLine& prepared) { return is_due(prepared.line, loop, tick); });
    if (due == lines.end()) return;
    // The ways to two corners never overlap. But a straight may have a guest, whose place is before its own
    // line.
    const ApproachTarget& way = *due->line.segment_loop->target;
    // The guest need not be due itself. It has to end before the due line's way does, so the due
    // line never finds itself, and waiting for its own moment could leave it no room.
    const auto guest = std::ranges::find_if(lines, [&](const PreparedLine& prepared) {
        const ApproachTarget& target = *prepared.line.segment_loop->target;
        return target.start == way.start && target.end < way.end && may_be_offered(prepared.line, loop, tick);
    });
    offer(guest != lines.end() ? guest->line : due->line, loop, tick);
}

void log_coverage(LoopState& loop, const LoopTick& tick) {
    for (CornerRecord& corner : loop.corners) {
        // The epoch limits this to one entry per corner and lap, made on the first tick at or past
        // the point where the line must have been said.
        if (tick.frame.distance < corner.approach_m || corner.approached_epoch == loop.lap_epoch) continue;
        corner.approached_epoch = loop.lap_epoch;
        loop.replan = true;
        loop_log.info("[LOOP] coverage lap={} segment={} corner={} status={} actionable={} focus={}",
                      tick.frame.lap_number, corner.id(), corner.segment.name,
                      status_of(corner, loop.lap_epoch, tick.queue.segment_loop), corner.active,
                      corner.focus ? loop_action_key_sided(corner.focus->advice()) : "");
    }
}

}
