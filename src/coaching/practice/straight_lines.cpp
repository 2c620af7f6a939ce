#include "coaching/practice/loop_state.h"

#include <algorithm>

namespace coaching {

namespace {

// The lap on which the car comes to its start next. None: it is on it.
std::optional<std::uint64_t> next_visit(const Straight& straight, const LapPlace& car) {
    if (straight.start_m < straight.end_m && car.distance_m >= straight.end_m) return car.lap_epoch + 1;
    const bool is_before = car.distance_m < straight.start_m
                           && (straight.start_m < straight.end_m || car.distance_m > straight.end_m);
    return is_before ? std::optional(car.lap_epoch) : std::nullopt;
}

// Of those that wait for an explanation, the one that costs the most. What to do there comes first: a reason
// for something that the driver was never told only puzzles him.
const CornerRecord* subject_of(const LoopState& loop, const LoopTick& tick) {
    const CornerRecord* subject = nullptr;
    for (const CornerRecord& corner : loop.corners) {
        if (!corner.active || corner.focus->heard_laps.empty()
            || (subject && corner.focus->measured_loss_s <= subject->focus->measured_loss_s))
            continue;
        const LoopAction action = corner.focus->advice().action;
        if (tick.topics.allows(row_of(action).level, "loop_why")
            && tick.queue.why_line_due(loop_key("why", action), tick.frame.lap_number))
            subject = &corner;
    }
    return subject;
}

CoachingMessage why_line(const CornerRecord& corner, const Straight& straight, std::uint64_t lap_epoch,
                         const LoopChannel& channel) {
    const Advice& advice = corner.focus->advice();
    NamedValues values;
    if (advice.side) values.push_back({"side", std::string(side_name(*advice.side))});
    CoachingMessage line = new_loop_line(loop_key("why", advice.action), std::move(values), "loop_why",
                                         row_of(advice.action).level, corner.segment.name);
    line.priority = Priority::low;
    line.fingerprint = fingerprint("loop_why:" + line.key);
    line.corner_number = corner.segment.corner_number;
    const LapPlace end{lap_epoch + (straight.end_m < straight.start_m), straight.end_m};
    line.segment_loop = {.on_straight = true,
                         .deadline = end,
                         .deadline_segment = straight.segment,
                         .hold = LapPlace{lap_epoch, straight.start_m}};
    line.segment_loop->evidence =
        fmt::format("corner={} cause={} straight feedback_deadline={}:{} since={}", corner.segment.name,
                    loop_action_key_sided(advice), end.lap_epoch, end.distance_m,
                    channel.memory.requested_whys.find(line.key)->second);
    return line;
}

// Where explanations are given: the longest one. None: nobody waits for any.
const Straight* straight_for_whys(const LoopTick& tick) {
    const LoopChannel& channel = tick.queue.segment_loop;
    if (!has_time_to_listen(tick) || !channel.explains_why || channel.memory.requested_whys.empty()
        || channel.straights.empty())
        return nullptr;
    return &*std::ranges::max_element(channel.straights, {}, [&](const Straight& straight) {
        return channel.times->between(straight.start_m, straight.end_m);
    });
}

}

std::optional<std::int16_t> corner_behind_next_why(const LoopState& loop, const LoopTick& tick) {
    const Straight* straight = straight_for_whys(tick);
    return straight && subject_of(loop, tick) ? std::optional(straight->segment) : std::nullopt;
}

void offer_straight_line(LoopState& loop, const LoopTick& tick) {
    constexpr double lead_s = 5;  // time enough to make its speech, and too little for it to go out of date
    const LoopChannel& channel = tick.queue.segment_loop;
    const Straight* straight = straight_for_whys(tick);
    if (!straight) return;
    const auto lap_epoch = next_visit(*straight, car_place(loop, tick));
    if (!lap_epoch || loop.run.explained_epoch == lap_epoch
        || channel.times->between(tick.frame.distance, straight->start_m) > lead_s)
        return;
    loop.run.explained_epoch = lap_epoch;
    if (const CornerRecord* subject = subject_of(loop, tick))
        tick.queue.push(why_line(*subject, *straight, *lap_epoch, channel), tick.now);
}

}
