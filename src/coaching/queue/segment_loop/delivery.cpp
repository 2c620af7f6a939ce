#include "base/log.h"
#include "coaching/queue/segment_loop/segment_lines.h"
#include "coaching/queue/track_position.h"
#include "coaching/segments/action_table.h"

namespace coaching {

bool is_feedback(const CoachingMessage& line) { return loop_form(line.key) == "feedback"; }
bool is_why(const CoachingMessage& line) { return loop_form(line.key) == "why"; }
bool is_summary(const CoachingMessage& line) {
    return category_proper(line.category) == "loop_quali_summary";
}

bool belongs_before(const CoachingMessage& result, const CoachingMessage& host) {
    return is_feedback(result) && !is_feedback(host) && host.segment_loop && host.segment_loop->target
           && result.segment_loop->deadline
           && result.segment_loop->deadline_segment == host.segment_loop->target->segment
           && result.segment_loop->deadline->lap_epoch == host.segment_loop->target->lap_epoch;
}

namespace {

// How long before its corner the line would end if it began now.
double margin_s(const QueueCore& queue, const CoachingMessage& line) {
    return line.segment_loop->target->seconds_left(car_place(queue)) - queue.estimated_line_seconds(line);
}

// What is said before a corner shall be fresh in the driver's mind on getting there.
bool is_early(const QueueCore& queue, const CoachingMessage& line) {
    if (!line.segment_loop->target) return false;
    const double wanted_s = line.due_distance_m ? 0 : queue.segment_loop.ahead_of_reference ? 2.2 : 1.1;
    const double behind_line_s =
        queue.segment_loop.owes_result ? 0 : line.segment_loop->target->behind_line_s();
    return margin_s(queue, line) > std::max(wanted_s, behind_line_s) + cadence_s(queue);
}

// Said on its own, the feedback would leave too little time for the line before the next corner.
bool goes_with_its_host(const QueueCore& queue, const CoachingMessage& line) {
    return std::ranges::any_of(queue.waiting, [&](const CoachingMessage& other) {
        return belongs_before(line, other) && margin_s(queue, other) < breath_s;
    });
}

// What is still to be said of the last corner goes right before the line for this one, when its speech is
// ready and there is time for both.
void add_result(QueueCore& queue, CurrentLine& current, double now) {
    const auto found = std::ranges::find_if(
        queue.waiting, [&](const CoachingMessage& other) { return belongs_before(other, current.line); });
    if (found == queue.waiting.end()) return;
    const bool fits = margin_s(queue, current.line) >= 0;
    CoachingMessage result = std::move(*found);
    queue.waiting.erase(found);
    const std::string_view fault = fault_of(queue, result, now);
    if (fault.empty() && fits && result.segment_loop->speech.sound) {
        log_info("[LOOP] Result prefix merged host_seq={} result_seq={}", current.line.id, result.id);
        current.host = std::exchange(current.line, std::move(result));
    } else if ((fault.empty() || fault == "loop_feedback_past_next_corner")
               && defer(queue, result, Deferral::straight, now)) {
        queue.waiting.push_back(std::move(result));
    } else {
        drop(queue, result, fault.empty() ? "loop_feedback_result_not_ready" : fault);
    }
}

void record_heard(QueueCore& queue, const CoachingMessage& line) {
    if (line.segment_loop->target)
        queue.segment_loop.memory.heard[line.segment_loop->target->segment] =
            line.segment_loop->target->lap_epoch;
    queue.memory.record_played(line, queue.clock, queue.lap);
    remember_wordings(queue, line);
    send_tip(queue, TipPlayed{line.id, line.text, queue.clock});
}

// An explanation takes its time: the feedback that no longer fits behind it moves on to the next straight.
void make_way_for_explanation(QueueCore& queue, const CurrentLine& current) {
    double busy_s = std::max(speaking_seconds(current) - age(current.started_at, queue.clock), 0.0);
    for (CoachingMessage& line : take_if(queue.waiting, [&](const CoachingMessage& other) {
             return is_feedback(other) && other.segment_loop->on_straight
                    && other.corner_label == current.line.corner_label;
         })) {
        busy_s += line_seconds(line) + breath_s;
        if (action_line_overruns(queue, line, busy_s)) defer(queue, line, Deferral::displaced, queue.clock);
        queue.waiting.push_back(std::move(line));
    }
}

}

bool segment_line_must_wait(const QueueCore& queue, const CoachingMessage& line) {
    const LoopLine& segment_loop = *line.segment_loop;
    const bool can_wait = !segment_loop.target && !is_feedback(line) && !is_summary(line);
    return (queue.segment_loop.holds_back && can_wait)
           || (segment_loop.hold && car_place(queue) < *segment_loop.hold)
           || (segment_loop.on_straight && !on_straight(queue.situation)) || is_early(queue, line)
           || goes_with_its_host(queue, line);
}

std::string_view segment_line_missed(const QueueCore& queue, const CoachingMessage& line) {
    if (!is_segment_line(line)) return {};
    const std::string_view reason = reason_not_due(queue, line);
    return reason.empty() && exceeds_corner_cap(queue, line) ? "loop_corner_cap" : reason;
}

void begin_segment_line(QueueCore& queue, CurrentLine& current, double now) {
    const CoachingMessage& line = current.line;
    if (line.segment_loop->target) {
        log_info("[LOOP] Scheduled id={} projected_margin_at_start={:.1f}", line.id, margin_s(queue, line));
        add_result(queue, current, now);
    } else if (is_feedback(line) && line.segment_loop->deadline) {
        log_info("[LOOP] Result released standalone seq={} host_epoch={} host_segment={}", line.id,
                 line.segment_loop->deadline->lap_epoch, line.segment_loop->deadline_segment);
    }
}

// A line is started at the last moment, so the car's own uncertainty does not count against it.
bool approach_still_timely(const QueueCore& queue, double seconds) {
    const CoachingMessage& line = queue.current->host ? *queue.current->host : queue.current->line;
    const double left_s = line.segment_loop->target->seconds_left(car_place(queue));
    return reason_not_due(queue, line).empty() && seconds <= left_s + cadence_s(queue);
}

std::string_view optional_line_obstacle(const QueueCore& queue, double seconds) {
    const CoachingMessage& line = queue.current->line;
    if (!fault_of(queue, line, queue.clock).empty()) return "loop_decode_optional_refused";
    // Feedback right behind its corner is worth a few words into the next one.
    const bool overruns = line.segment_loop->on_straight && action_line_overruns(queue, line, seconds);
    return overruns ? "loop_straight_no_room" : "";
}

void confirm_segment_line(QueueCore& queue) {
    CurrentLine& current = *queue.current;
    current.heard = true;
    queue.segment_loop.memory.speech_s += speaking_seconds(current);
    record_heard(queue, current.line);
    if (current.host) record_heard(queue, *current.host);
    if (is_why(current.line)) make_way_for_explanation(queue, current);
}

}
