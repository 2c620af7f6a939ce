/*
 * Turns places on the lap into seconds and weighs the loop's speech against them. seconds_until
 * measures from the car's place with the reference times, and loop_line_time_budget uses it to
 * find where the pending corners leave the least room. action_line_overruns holds a speech length
 * against that budget; without a deadline or a time to it there is none, and nothing overruns.
 */
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

LapPlace car_place(const QueueCore& queue) {
    return {queue.segment_loop.lap_epoch, queue.situation.distance_m};
}

std::optional<double> seconds_until(const QueueCore& queue, const LapPlace& place) {
    if (!queue.segment_loop.times) return std::nullopt;
    const LapPlace car = car_place(queue);
    if (place.lap_epoch != car.lap_epoch && place.lap_epoch != car.lap_epoch + 1) return std::nullopt;
    // The smaller of the two is the start, so a place already passed is measured from itself and
    // not backwards.
    return queue.segment_loop.times->between(std::min(car, place), place);
}

double cadence_s(const QueueCore& queue) {
    const double ticks = queue.situation.race || queue.segment_loop.may_be_race ? 3 : 2;
    // At 30 ticks a second, two ticks are 0.067 s and are raised to 0.1 s; at 10 ticks a second
    // they are 0.2 s, or 0.3 s in a race.
    return std::max(ticks * queue.segment_loop.tick_s, 0.1);
}

std::optional<TimeBudget> loop_line_time_budget(const QueueCore& queue, const CoachingMessage& line) {
    if (!line.segment_loop->deadline) return std::nullopt;
    const LapPlace& deadline = *line.segment_loop->deadline;
    const std::optional<double> left = seconds_until(queue, deadline);
    if (!left) return std::nullopt;
    std::vector<const PlannedCorner*> first;
    for (const PlannedCorner& corner : queue.segment_loop.plan) {
        const bool is_next =
            corner.segment == line.segment_loop->deadline_segment && corner.lap_epoch == deadline.lap_epoch;
        // The corner that the deadline names counts even if its approach lies behind the deadline.
        if ((is_next || corner.approach <= deadline) && !corner.gear_call && is_pending(queue, corner))
            first.push_back(&corner);
    }
    std::ranges::sort(first, {}, &PlannedCorner::approach);
    TimeBudget tightest{.left_s = *left};
    double needed_s = 0;
    for (const PlannedCorner* corner : first) {
        needed_s += least_speech_seconds(queue, *corner) + breath_s + cadence_s(queue);
        const double left_s = seconds_until(queue, std::min(corner->approach, deadline)).value_or(*left);
        // Keeps the point with the least slack. With 4 s needed for each of two corners, 6 s and
        // 20 s away, the slack is 2 s and then 12 s, so {6, 4} stays: 2 s of speech still fit, 2.5
        // s overrun.
        if (left_s - needed_s < tightest.left_s - tightest.needed_s) tightest = {left_s, needed_s};
    }
    return tightest;
}

bool action_line_overruns(const QueueCore& queue, const CoachingMessage& line, double speech_s) {
    const std::optional<TimeBudget> budget = loop_line_time_budget(queue, line);
    return budget && speech_s + budget->needed_s > budget->left_s;
}

// With the feedback that will be heard right before it
double QueueCore::estimated_line_seconds(const CoachingMessage& line) const {
    double seconds = line_seconds(line);
    // Only a line with a target can be a host, and feedback is never one, so others count their
    // own length alone.
    if (!line.segment_loop || !line.segment_loop->target || is_feedback(line)) return seconds;
    for (const CoachingMessage& other : waiting)
        if (belongs_before(other, line)) seconds += line_seconds(other);
    return seconds;
}

}
