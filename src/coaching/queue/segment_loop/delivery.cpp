#include "base/log.h"
#include "coaching/queue/segment_loop/loop_lines.h"
#include "coaching/queue/track_position.h"

namespace coaching {

bool is_feedback(const CoachingMessage& line) { return line.key.starts_with("loop.feedback."); }
bool is_why(const CoachingMessage& line) { return line.key.starts_with("loop.why."); }
bool is_summary(const CoachingMessage& line) {
    return category_proper(line.category) == "loop_quali_summary";
}

bool belongs_before(const CoachingMessage& result, const CoachingMessage& host) {
    return is_feedback(result) && !is_feedback(host) && host.loop && host.loop->target
           && result.loop->deadline && result.loop->deadline_segment == host.loop->target->segment
           && result.loop->deadline->lap_epoch == host.loop->target->lap_epoch;
}

namespace {

// How long before its corner the line would end if it began now.
double margin_s(const MessageQueue& queue, const CoachingMessage& line) {
    return line.loop->target->seconds_left(queue.loop.lap_epoch, queue.situation.distance_m)
           - queue.estimated_line_seconds(line);
}

// What is said before a corner shall be fresh in the driver's mind when he gets there.
bool is_early(const MessageQueue& queue, const CoachingMessage& line) {
    if (!line.loop->target) return false;
    const double wanted_s = line.due_distance_m ? 0 : queue.loop.ahead_of_reference ? 2.2 : 1.1;
    return margin_s(queue, line) > wanted_s + cadence_s(queue);
}

// Said on its own, the feedback would leave too little time for the line before the next corner.
bool goes_with_its_host(const MessageQueue& queue, const CoachingMessage& line) {
    return std::ranges::any_of(queue.waiting, [&](const CoachingMessage& other) {
        return belongs_before(line, other) && margin_s(queue, other) < breath_s;
    });
}

// What is still to be said of the last corner goes right before the line for this one, when its speech is
// ready and there is time for both.
void add_result(MessageQueue& queue, CurrentLine& current, double now) {
    const auto found = std::ranges::find_if(
        queue.waiting, [&](const CoachingMessage& other) { return belongs_before(other, current.line); });
    if (found == queue.waiting.end()) return;
    const bool fits = margin_s(queue, current.line) >= 0;
    CoachingMessage result = std::move(*found);
    queue.waiting.erase(found);
    const std::string_view fault = fault_of(queue, result, now);
    if (fault.empty() && fits && result.loop->speech.sound) {
        log_info("[LOOP] Result prefix merged host_seq={} result_seq={}", current.line.id, result.id);
        current.host = std::exchange(current.line, std::move(result));
    } else if ((fault.empty() || fault == "loop_feedback_past_next_corner")
               && defer(queue, result, Deferral::straight, now)) {
        queue.waiting.push_back(std::move(result));
    } else {
        drop(queue, result, fault.empty() ? "loop_feedback_result_not_ready" : fault);
    }
}

void record_heard(MessageQueue& queue, const CoachingMessage& line) {
    if (line.loop->target) queue.loop.memory.heard[line.loop->target->segment] = line.loop->target->lap_epoch;
    queue.memory.record_played(line, queue.clock, queue.lap);
    remember_wordings(queue, line);
    send_tip(queue, TipPlayed{line.id, line.text, queue.clock});
}

// An explanation takes its time: the feedback that no longer fits behind it moves on to the next straight.
void make_way_for_explanation(MessageQueue& queue, const CurrentLine& current) {
    double busy_s = std::max(speaking_seconds(current) - age(current.started_at, queue.clock), 0.0);
    for (CoachingMessage& line : take_if(queue.waiting, [&](const CoachingMessage& other) {
             return is_feedback(other) && other.loop->on_straight
                    && other.corner_label == current.line.corner_label;
         })) {
        busy_s += line_seconds(line) + breath_s;
        if (action_line_overruns(queue, line, busy_s)) defer(queue, line, Deferral::displaced, queue.clock);
        queue.waiting.push_back(std::move(line));
    }
}

}

bool loop_line_must_wait(const MessageQueue& queue, const CoachingMessage& line) {
    const LoopLine& loop = *line.loop;
    const bool can_wait = !loop.target && !is_feedback(line) && !is_summary(line);
    return (queue.loop.holds_back && can_wait) || (loop.hold && car_place(queue) < *loop.hold)
           || (loop.on_straight && !on_straight(queue.situation)) || is_early(queue, line)
           || goes_with_its_host(queue, line);
}

std::string_view loop_line_missed(const MessageQueue& queue, const CoachingMessage& line) {
    if (!is_loop_line(line)) return {};
    const std::string_view reason = reason_not_due(queue, line);
    return reason.empty() && exceeds_corner_cap(queue, line) ? "loop_corner_cap" : reason;
}

void begin_loop_line(MessageQueue& queue, CurrentLine& current, double now) {
    const CoachingMessage& line = current.line;
    if (line.loop->target) {
        log_info("[LOOP] Scheduled id={} projected_margin_at_start={:.1f}", line.id, margin_s(queue, line));
        add_result(queue, current, now);
    } else if (is_feedback(line) && line.loop->deadline) {
        log_info("[LOOP] Result released standalone seq={} host_epoch={} host_segment={}", line.id,
                 line.loop->deadline->lap_epoch, line.loop->deadline_segment);
    }
}

void confirm_loop_line(MessageQueue& queue) {
    CurrentLine& current = *queue.current;
    current.heard = true;
    queue.loop.memory.speech_s += speaking_seconds(current);
    record_heard(queue, current.line);
    if (current.host) record_heard(queue, *current.host);
    if (is_why(current.line)) make_way_for_explanation(queue, current);
}

}
