/*
 * Decides at each pass what becomes of the segment lines that wait: they stay, move to a later
 * straight, or are dropped with a reason. follow_segment_lines takes them out of the queue,
 * shortens them and asks fault_of for a reason; feedback that has run past its corner gets a
 * second chance through defer. What defer writes into the line is what fault_of reads on the next
 * pass.
 */
#include "base/log.h"
#include "coaching/queue/segment_loop/segment_lines.h"

#include <limits>

namespace coaching {

// An empty answer lets the line stay. The line must carry segment_loop. The deadline is tested
// before why lines are let off, so a why line with a deadline can still expire.
std::string_view fault_of(const QueueCore& queue, const CoachingMessage& line, double now) {
    constexpr double longest_wait_s = 15;
    const LoopLine& segment_loop = *line.segment_loop;
    if (line.text.empty()) return "no_text";
    if (is_summary(line) || !(is_feedback(line) || segment_loop.on_straight)) return {};
    if (segment_loop.deadline && car_place(queue) >= *segment_loop.deadline)
        return "loop_feedback_past_next_corner";
    if (is_why(line)) return {};
    // Counted from the verdict where there is one: a verdict at 100 s faults the line from 115 s
    // on.
    if (segment_loop.deferral == Deferral::none)
        return age(segment_loop.verdict_at.value_or(line.enqueued_at), now) >= longest_wait_s
                   ? "loop_feedback_waited_15s"
                   : std::string_view();
    return action_line_overruns(queue, line, line_seconds(line)) ? "loop_straight_no_room"
                                                                 : std::string_view();
}

namespace {

struct Stretch {
    LapPlace start, end;
    std::int16_t segment = 0;  // of the corner behind it
};

std::optional<Stretch> next_straight_for(const QueueCore& queue, const CoachingMessage& line) {
    const LapPlace car = car_place(queue);
    const std::shared_ptr<const ReferenceTimes>& times = queue.segment_loop.times;
    std::optional<Stretch> next;
    for (const auto& [start_m, end_m, segment] : queue.segment_loop.straights) {
        // A straight that begins at or behind the car is the one of the next lap: at 500 m in
        // epoch 4, a start at 300 m becomes 5:300 and one at 800 m stays 4:800.
        const LapPlace start{car.lap_epoch + (start_m <= car.distance_m ? 1 : 0), start_m};
        // One that runs over the finish line, say from 4:5000 to 200 m, ends at 5:200.
        const LapPlace end{start.lap_epoch + (end_m < start_m ? 1 : 0), end_m};
        // Without reference times no straight is ruled out as too short.
        const bool long_enough = !times || times->between(start_m, end_m) >= line_seconds(line);
        if (long_enough && (!next || start < next->start)) next = Stretch{start, end, segment};
    }
    return next;
}

}

bool defer(QueueCore& queue, CoachingMessage& line, Deferral how, double now) {
    // Deferral only rises, so a line cannot be put off twice in the same way.
    if (!is_feedback(line) || line.segment_loop->deferral >= how) return false;
    const std::optional<Stretch> straight = next_straight_for(queue, line);
    if (!straight) return false;
    const auto& [start, end, segment] = *straight;
    const std::string_view mode = how == Deferral::displaced      ? "displaced"
                                  : line.segment_loop->for_safety ? "safety"
                                                                  : "straight";
    drop(queue, line, "loop_feedback_deferred");
    line.segment_loop->deferral = how;
    line.segment_loop->on_straight = true;
    line.segment_loop->hold = start;
    line.segment_loop->deadline = end;
    line.segment_loop->deadline_segment = segment;
    line.segment_loop->evidence +=
        fmt::format(" feedback_deadline={}:{} deferred={}", end.lap_epoch, end.distance_m, mode);
    line.enqueued_at = now;
    // From here on the deadline ends the wait, not the clock.
    line.wait_limit_s = std::numeric_limits<double>::infinity();
    number_and_tell(queue, line);
    log_info("[LOOP] CVX-6264 result deferred seq={} corner={} mode={} host_segment={} host_epoch={}",
             line.id, line.corner_label, mode, segment, end.lap_epoch);
    return true;
}

void follow_segment_lines(QueueCore& queue, double now) {
    // Comes first, because new words change the lengths that are measured below.
    follow_language(queue);
    for (CoachingMessage& line : take_if(queue.waiting, is_segment_line)) {
        shorten_to_fit(queue, line);
        const std::string_view fault = fault_of(queue, line, now);
        if (fault.empty()
            || (fault == "loop_feedback_past_next_corner" && defer(queue, line, Deferral::straight, now)))
            queue.waiting.push_back(std::move(line));
        else
            drop(queue, line, fault);
    }
    sort_by_rank(queue);
}

}
