/*
 * Chooses what to say before which corner and gives the queue both the lines and a plan of them.
 * In one-focus mode actionable_focus() first shares out the advice among the corners and stores
 * the result per lap; otherwise each active corner speaks for its own focus. line_before() then
 * turns a corner's focus, or else its gear, into at most one line through Approach, and
 * keep_costliest() thins out repeats outside lessons. The lap plans in loop.run and `planned` in
 * each corner carry the choices from call to call.
 */
#include "coaching/practice/loop_state.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

// Which line each corner is to get, and where. The queue words them and makes their speech meanwhile.
namespace coaching {

namespace {

// ---- what -------------------------------------------------------------------------------------------------

bool is_one_focus_mode(const LoopState& loop, const LoopTick& tick) {
    const LoopSettings& settings = tick.queue.segment_loop.settings;
    // With at least as many tries as corners the limit could never bind, so there is nothing to
    // choose.
    return !settings.coach_every_corner && !is_racing(tick) && settings.max_tries < loop.corners.size();
}

// Builds a trial line, which is thrown away, to learn whether the advice fits on the straight
// before the corner. Without values there is nothing to measure, and the true makes the corner
// count against the limit.
bool has_room(LoopState& loop, const LoopTick& tick, CornerRecord& corner, const SegmentCause& cause) {
    const LoopFocus* focus = corner.focus_on(cause.advice);
    auto values = focus ? focus->values : build_corner_focus_items(cause);
    if (!values) return true;
    CoachingMessage line = new_loop_line(loop_key("practice", cause.advice.action), std::move(*values),
                                         "loop_action", 1, corner.segment.name);
    line.segment_loop->target = straight_before(loop, tick, corner, loop.lap_epoch);
    return fits_before_corner(tick, line);
}

// The same advice before only so many corners of a lap: those that cost the most.
std::map<std::int16_t, Advice> actionable_focus(LoopState& loop, const LoopTick& tick) {
    std::vector<CornerRecord*> by_loss;
    for (CornerRecord& corner : loop.corners)
        if (corner.active) by_loss.push_back(&corner);
    // Costliest first, since the tries are used up in this order; equal losses stay in the order
    // of loop.corners. Each active corner must have a focus, which is read here unchecked.
    std::ranges::stable_sort(by_loss, std::greater(),
                             [](const CornerRecord* corner) { return corner->focus->measured_loss_s; });
    std::map<Advice, std::size_t> chosen;
    std::map<std::int16_t, Advice> plan;
    for (CornerRecord* corner : by_loss) {
        // Once an advice has used up max_tries, a corner without room still qualifies, because it
        // adds 0 to the count below. With max_tries 2 and the same advice in four corners, of
        // which only the second lacks room, the count goes 1, 1, 2, and the fourth corner needs
        // another cause.
        const auto qualifies = [&](const SegmentCause& cause) {
            return cause.advice.action != LoopAction::gear_lower
                   && !corner->exhausted_causes.contains(cause.advice) && corner->is_repeated(cause.advice)
                   && (chosen[counted_as(cause.advice)] < tick.queue.segment_loop.settings.max_tries
                       || !has_room(loop, tick, *corner, cause));
        };
        const SegmentCause* cause = &corner->focus->cause;
        if (!qualifies(*cause)) {
            const auto other = std::ranges::find_if(corner->ranked_causes, qualifies);
            if (other == corner->ranked_causes.end()) continue;
            cause = &*other;
            corner->fallbacks.try_emplace(
                cause->advice,
                open_focus(*cause, corner->focus->last_reference_delta_s, loop.run.lap_number, loop.clock));
        }
        chosen[counted_as(cause->advice)] += has_room(loop, tick, *corner, *cause);
        plan.emplace(corner->id(), cause->advice);
    }
    return plan;
}

// Null means no advice, though a gear may still be called. In one-focus mode the plan may be older
// than the corner's state, so its advice is dropped when it has been exhausted since, or is
// neither the focus nor among the ranked causes any more.
const LoopFocus* focus_to_coach(LoopState& loop, const LoopTick& tick, CornerRecord& corner,
                                std::uint64_t lap_epoch) {
    if (!corner.active || (is_racing(tick) && corner.focus->cause.delta)) return nullptr;
    if (!is_one_focus_mode(loop, tick)) return &*corner.focus;
    const std::map<std::int16_t, Advice>& plan = loop.run.lap_plans[lap_epoch];
    const auto chosen = plan.find(corner.id());
    if (chosen == plan.end() || corner.exhausted_causes.contains(chosen->second)) return nullptr;
    const bool still_shows =
        chosen->second == corner.focus->advice() || find_cause(corner.ranked_causes, chosen->second);
    return still_shows ? corner.focus_on(chosen->second) : nullptr;
}

// What the driver has heard, in whichever corner, and does not act on comes after 2, 4, 8 and 16 laps again.
bool has_to_rest(const LoopState& loop, const Advice& advice, std::uint64_t lap_epoch, const LoopTick& tick) {
    constexpr std::size_t longest = 4;
    const auto told = loop.run.told.find(counted_as(advice));
    if (is_lesson(tick) || told == loop.run.told.end()) return false;
    // Told on laps 5 and 9, the two entries give 1 << 2 = 4, so the advice may return on lap 13.
    // An entry must hold at least one lap, as its last one is read unchecked.
    const std::uint64_t rest = std::uint64_t{1} << std::min(told->second.size(), longest);
    return lap_epoch < *told->second.rbegin() + rest;
}

// A lesson repeats itself on each lap, but not three times a minute on an oval.
bool was_just_told(const LoopTick& tick, const CornerRecord& corner, const Advice& advice,
                   std::uint64_t lap_epoch) {
    constexpr double fresh_s = 60;
    const auto& times = tick.timer.reference_times();
    if (!times || !corner.offered || !corner.offered->heard || corner.offered->advice != advice) return false;
    // Laps since the last hearing times the reference lap time: at 20 s a lap the advice returns
    // after three laps, at 90 s after one. The epochs are unsigned, so the earlier offer must not
    // lie beyond lap_epoch.
    return static_cast<double>(lap_epoch - corner.offered->lap_epoch) * times->at(times->lap_length_m)
           < fresh_s;
}

// On a flying lap in qualifying a few hundredths are not worth a word.
bool is_too_small(const LoopFocus& focus, const LoopTick& tick) {
    constexpr double worth_it_s = 0.2;
    return tick.qualifying_lap && !is_lesson(tick) && focus.last_reference_delta_s < worth_it_s;
}

std::optional<int> gear_to_call(const LoopTick& tick, const CornerRecord& corner) {
    constexpr int highest_with_a_word = 8;
    constexpr int habit = 2;  // passes: a gear that was missed once he knows of himself
    const auto gear = tick.timer.reference_of(corner.index)->observation.apex_gear;
    const bool wanted = tick.queue.segment_loop.settings.gear_call_every_corner
                        || (corner.passes_in_another_gear >= habit && is_lesson(tick)
                            && !corner.has_heard_enough({LoopAction::apex_gear}));
    if (!wanted || !gear || is_racing(tick) || tick.shifts_itself) return std::nullopt;
    const int shown = gearbox_of(tick).as_shown(*gear);
    return shown <= highest_with_a_word ? std::optional(shown) : std::nullopt;
}

// ---- the lines --------------------------------------------------------------------------------------------

struct Approach {
    const CornerRecord& corner;
    ApproachTarget target;
    const LoopTick& tick;

    [[nodiscard]] std::optional<CoachingMessage> instruction(const LoopFocus& focus) const {
        const ActionRow& row = row_of(focus.advice().action);
        // A copy, so that the gears are put right for this line while the focus keeps its own
        // values.
        auto values = focus.values;
        if (!values || !normalize_line_gears(*values, gearbox_of(tick))
            || !tick.topics.allows(row.level, "loop_action"))
            return std::nullopt;
        CoachingMessage line = new_loop_line(loop_key("practice", focus.advice().action), std::move(*values),
                                             "loop_action", row.level, corner.segment.name);
        const std::string cause = loop_action_key_sided(focus.advice());
        std::vector<std::string> onsets;
        for (const std::optional<double>& onset_m : corner.onsets_m)
            onsets.push_back(onset_m ? fmt::format("{:.1f}", *onset_m) : "None");
        line.segment_loop->evidence = fmt::format(
            "corner={} cause={} source={} repeated_loss={} {} own_pass_onsets_m=[{}] {} "
            "cadence_guard_s={:.3f}",
            corner.segment.name, cause,
            focus.from_history && !corner.has_been_judged ? "last session"
            : focus.cause.delta                           ? "delta"
                                                          : "technique",
            is_repeated_loss(), brake_points(), fmt::join(onsets, ", "), places(),
            (is_racing(tick) ? 3 : 2) * tick.queue.segment_loop.tick_s);
        // The lap is part of the identity, so the same advice before the same corner gets a new
        // fingerprint on the next lap.
        return aimed(std::move(line), fmt::format("{}:{}:{}", corner.segment.name, cause, target.lap_epoch));
    }

    [[nodiscard]] std::optional<CoachingMessage> gear_call(int gear) const {
        constexpr int level = 2;
        if (!tick.topics.allows(level, "loop_action")) return std::nullopt;
        CoachingMessage line = new_loop_line("loop.call.apex_gear", {{"gear", std::to_string(gear)}},
                                             "loop_action", level, corner.segment.name);
        line.segment_loop->evidence = fmt::format("corner={} cause=apex_gear_call repeated_loss=false {} {}",
                                                  corner.segment.name, brake_points(), places());
        return aimed(std::move(line),
                     fmt::format("loop.call.apex_gear:{}:{}", corner.id(), target.lap_epoch));
    }

private:
    [[nodiscard]] CoachingMessage aimed(CoachingMessage line, std::string_view identity) const {
        line.fingerprint = fingerprint(identity);
        line.corner_number = corner.segment.corner_number;
        line.segment_loop->target = target;
        return line;
    }
    [[nodiscard]] bool is_repeated_loss() const {
        const double slow_s = tick.timer.reference_of(corner.index)->boundaries.seconds() + 0.1;
        // An empty time compares as less than any number and so does not count. With a reference
        // of 6.0 s, the passes 6.2, 6.05, none, 6.3 and 6.15 have three above 6.1, which is
        // enough.
        return std::ranges::count_if(corner.time_window,
                                     [&](std::optional<double> time_s) { return time_s > slow_s; })
               >= 3;
    }
    [[nodiscard]] std::string brake_points() const {
        return fmt::format("brake_m={:.1f} reference_brake_m={:.1f}", target.end.distance_m,
                           reference_brake_point(corner, tick));
    }
    [[nodiscard]] std::string places() const {
        return fmt::format("start_m={} previous_exit_m={} end_m={}", corner.segment.start_m,
                           target.start.distance_m, corner.segment.end_m);
    }
};

// Decides for the next pass: this lap's while the car is short of approach_m, else the next lap's.
// The result is the advice, with the gear attached where there is one to call, or the gear alone,
// or nothing.
std::optional<CoachingMessage> line_before(LoopState& loop, const LoopTick& tick, CornerRecord& corner) {
    const bool is_behind = tick.frame.distance >= corner.approach_m;
    const std::uint64_t lap_epoch = loop.lap_epoch + is_behind;
    // What to say next time depends on the pass that is under way.
    const bool awaits_verdict = corner.open_pass || (is_behind && corner.timed_epoch != loop.lap_epoch);
    // Once the car is past approach_m, a timed_epoch other than this lap's means that the pass has
    // no time yet.
    if (awaits_verdict || corner.was_offered_for(lap_epoch)) return std::nullopt;
    const LoopChannel& channel = tick.queue.segment_loop;
    const Approach approach{corner, straight_before(loop, tick, corner, lap_epoch), tick};

    const std::optional<int> gear = gear_to_call(tick, corner);
    const LoopFocus* focus = focus_to_coach(loop, tick, corner, lap_epoch);
    if (focus && row_of(focus->advice().action).is_bolder && has_lost_grip_since(loop, corner))
        focus = nullptr;
    const bool rests = focus
                       && (has_to_rest(loop, focus->advice(), lap_epoch, tick) || is_too_small(*focus, tick)
                           || was_just_told(tick, corner, focus->advice(), lap_epoch));
    auto line = focus && !rests ? approach.instruction(*focus) : std::nullopt;
    // The choice for lap_epoch is made anew on each call until the line has been offered. If the
    // old entry stayed, emplace would keep the earlier advice.
    std::erase_if(corner.planned,
                  [&](const auto& old) { return old.first < loop.lap_epoch || old.first == lap_epoch; });
    // Either condition implies a focus. A resting corner is noted too: its gear call may still go
    // out, and keep_costliest() looks up the advice behind it.
    if (line || rests) corner.planned.emplace(lap_epoch, focus->advice());
    if (line) {
        if (!is_apex_gear(focus->advice().action)) line->segment_loop->gear_call = gear;
        return line;
    }
    // In one-focus mode an inactive corner gets a gear call only through the setting, and no
    // corner gets one when its straight has no length.
    const bool may_call =
        approach.target.start < approach.target.end
        && (channel.settings.gear_call_every_corner || corner.active || !is_one_focus_mode(loop, tick));
    return gear && may_call ? approach.gear_call(*gear) : std::nullopt;
}

// Who makes one mistake in ten corners wants to hear of it once, where it costs the most.
void keep_costliest(const LoopState& loop, std::vector<CoachingMessage>& lines) {
    const auto corner_of = [&](const CoachingMessage& line) -> const CornerRecord& {
        // Unchecked: each line must have a target whose segment is one of loop.corners.
        return *std::ranges::find(loop.corners, line.segment_loop->target->segment, &CornerRecord::id);
    };
    // The order decides who stays, as the first line to insert an advice wins: where the same
    // mistake costs 0.4 s and 0.2 s, the line for 0.4 s is kept. Lines whose corner has no planned
    // advice for that lap are not thinned out.
    std::ranges::stable_sort(lines, std::greater(), [&](const CoachingMessage& line) {
        const auto& focus = corner_of(line).focus;
        return focus ? focus->last_reference_delta_s : 0;
    });
    std::set<Advice> told;
    std::erase_if(lines, [&](const CoachingMessage& line) {
        const auto& planned = corner_of(line).planned;
        const auto advice = planned.find(line.segment_loop->target->lap_epoch);
        return advice != planned.end() && !told.insert(counted_as(advice->second)).second;
    });
}

PlannedCorner entry_of(const CoachingMessage& line, const LoopState& loop, const LoopTick& tick) {
    constexpr double gear_call_s = 1;
    const ApproachTarget& target = *line.segment_loop->target;
    const std::optional<LoopFocus>& focus =
        std::ranges::find(loop.corners, target.segment, &CornerRecord::id)->focus;
    // Also the base of gear_share: a line of 4 s with a gear call attached gets 1 / 4 = 0.25.
    const double speech_s = tick.queue.estimated_line_seconds(line);
    return {.segment = target.segment,
            .lap_epoch = target.lap_epoch,
            .approach = target.end,
            .speech_s = speech_s,
            .gear_call = line.key == "loop.call.apex_gear",
            .gear_share = line.segment_loop->gear_call ? gear_call_s / speech_s : 0,
            .rank = focus && focus->cause.severity ? std::optional(static_cast<int>(*focus->cause.severity))
                                                   : std::nullopt};
}

}

void count_foci(const LoopState& loop, const LoopTick& tick) {
    const auto is_worked_on = [](const CornerRecord& corner) {
        return corner.active || (corner.focus && corner.focus->from_history);
    };
    tick.queue.segment_loop.foci =
        static_cast<std::size_t>(std::ranges::count_if(loop.corners, is_worked_on));
}

void plan_approach_lines(LoopState& loop, const LoopTick& tick) {
    find_straights(loop, tick);
    // With each verdict the next lap's corners are chosen anew: a fault may show on every other lap only.
    if (!is_one_focus_mode(loop, tick)) {
        loop.run.lap_plans.clear();
    } else {
        // The next lap's plan is replaced on each call, the current lap's is filled in only when
        // missing. So during lap 7 plan 8 keeps changing, while plan 7 stays as the last call of
        // lap 6 left it.
        loop.run.lap_plans[loop.lap_epoch + 1] = actionable_focus(loop, tick);
        loop.run.lap_plans.try_emplace(loop.lap_epoch, loop.run.lap_plans[loop.lap_epoch + 1]);
    }

    std::vector<CoachingMessage> lines;
    for (CornerRecord& corner : loop.corners)
        if (auto line = line_before(loop, tick, corner)) lines.push_back(std::move(*line));
    find_places(loop, tick, lines);
    if (!is_lesson(tick)) keep_costliest(loop, lines);
    tick.queue.prepare_approach_lines(std::move(lines));

    std::vector<PlannedCorner> plan;
    // Read back from the queue, since `lines` has been moved from: the plan covers what the queue
    // holds as prepared.
    for (const PreparedLine& prepared : tick.queue.prepared_lines())
        plan.push_back(entry_of(prepared.line, loop, tick));
    count_foci(loop, tick);
    tick.queue.open_corner_plan(std::move(plan));
}

}
