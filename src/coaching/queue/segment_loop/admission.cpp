/*
 * Admits the segment loop's lines to the queue and sorts everything that waits. take_segment_line
 * passes other lines on untouched; its own it either refuses with a reason or completes, numbers
 * and queues. A line with a target must be due at the car's place, and a refusal remembered for
 * its segment and lap makes reason_not_due turn down later lines for the same corner on that lap.
 */
#include "base/log.h"
#include "coaching/queue/offer.h"
#include "coaching/queue/segment_loop/segment_lines.h"

#include <limits>
#include <tuple>

namespace coaching {

namespace {

void log_loss_to_explanation(const QueueCore& queue, const CoachingMessage& line) {
    if (queue.current && is_why(queue.current->line) && queue.current->line.corner_label == line.corner_label)
        log_info("[LOOP] CVX-6273 before-line lost to why corner={} why_s={:.1f}", line.corner_label,
                 line_seconds(queue.current->line));
}

// The newest feedback on a corner is the one that counts.
void replace_older_feedback(QueueCore& queue, const CoachingMessage& line) {
    if (!is_feedback(line) || line.corner_label.empty()) return;
    for (const CoachingMessage& old : take_if(queue.waiting, [&](const CoachingMessage& other) {
             return is_feedback(other) && other.corner_label == line.corner_label;
         }))
        drop(queue, old, "loop_feedback_replaced");
}

// Why the line cannot be queued; empty when it can.
std::string_view obstacle_to(QueueCore& queue, CoachingMessage& line, double now) {
    // The order matters: fault_of judges the line as shorten_to_fit leaves it, and older feedback
    // goes before the corner cap and the queue's size are looked at, so that it does not stand in
    // its successor's way.
    if (queue.segment_loop.active && queue.segment_loop.in_battle) return "loop_in_battle";
    if (const std::string_view reason = reason_not_due(queue, line); !reason.empty()) {
        log_loss_to_explanation(queue, line);
        return reason;
    }
    shorten_to_fit(queue, line);
    if (const std::string_view fault = fault_of(queue, line, now); !fault.empty()) return fault;
    replace_older_feedback(queue, line);
    // A line that waits already returns before remember_refusal. Otherwise its corner would be
    // marked as refused for this lap, and reason_not_due would turn down the waiting line as well.
    if (std::ranges::find(queue.waiting, line.fingerprint, &CoachingMessage::fingerprint)
        != queue.waiting.end())
        return "queue_full_rejected";  // it waits already
    const std::string_view obstacle = exceeds_corner_cap(queue, line)     ? "loop_corner_cap"
                                      : queue.waiting.size() >= max_queue ? "queue_full_rejected"
                                                                          : "";
    if (!obstacle.empty()) remember_refusal(queue, line, obstacle);
    return obstacle;
}

}

Answer take_segment_line(Offer& offer) {
    constexpr double untargeted_wait_s = 15, briefing_wait_s = 60;  // behind the engineer's introduction
    if (!is_segment_line(offer.line)) return Answer::pass;
    QueueCore& queue = offer.queue;
    CoachingMessage& line = offer.line;
    // Must be settled before the sort, which looks at the priority first.
    if (!offer.critical()) line.priority = Priority::low;
    line.enqueued_at = offer.now;
    if (const std::string_view obstacle = obstacle_to(queue, line, offer.now); !obstacle.empty()) {
        refuse(queue, line, obstacle, offer.now);
        return Answer::ignore;
    }
    // These get no time limit. Other lines may wait 15 s, a briefing 60 s.
    const bool has_its_place =
        line.segment_loop->target || line.segment_loop->on_straight || is_summary(line);
    const bool is_briefing = category_proper(line.category) == "loop_briefing";
    line.wait_limit_s = has_its_place ? std::numeric_limits<double>::infinity()
                        : is_briefing ? briefing_wait_s
                                      : untargeted_wait_s;
    // Whatever reads the line has to come before the push_back, which moves it away.
    queue.log->queued(line);
    number_and_tell(queue, line);
    queue.waiting.push_back(std::move(line));
    sort_by_rank(queue);
    return Answer::taken;
}

// What is to be said before the corner comes first, explanations last.
static int rank_of(const QueueCore& queue, const CoachingMessage& line, bool explains) {
    if (!is_segment_line(line)) return 0;
    if (is_why(line)) return 5;
    // While an explanation is spoken or waits, lines for the straight go behind it.
    if (line.segment_loop->on_straight && explains) return 6;
    if (!line.segment_loop->target) {
        if (!is_feedback(line) && !is_summary(line)) return 5;
        return category_proper(line.category) == "loop_summary" ? 3 : 1;
    }
    // Corners not heard of yet go first: heard on lap 4, a line for lap 5 gets 4; never heard, or
    // heard on lap 5 already, it gets 2.
    const auto heard = queue.segment_loop.memory.heard.find(line.segment_loop->target->segment);
    return heard != queue.segment_loop.memory.heard.end()
                   && heard->second < line.segment_loop->target->lap_epoch
               ? 4
               : 2;
}

void sort_by_rank(QueueCore& queue) {
    const bool explains =
        (queue.current && is_why(queue.current->line)) || std::ranges::any_of(queue.waiting, is_why);
    // Priority decides first, then rank, then the end of the approach, by lap and then by metres.
    // Lines without a target count as lap 0 at 0 m and so lead their rank. The sort is stable:
    // equals keep their order.
    std::ranges::stable_sort(queue.waiting, {}, [&](const CoachingMessage& line) {
        const LapPlace due =
            line.segment_loop && line.segment_loop->target ? line.segment_loop->target->end : LapPlace();
        return std::tuple(line.priority, rank_of(queue, line, explains), due);
    });
}

std::string_view reason_not_due(const QueueCore& queue, const CoachingMessage& line) {
    constexpr std::string_view yielded = "loop_yield_dynamic";
    constexpr std::string_view not_in_its_place = "loop_before_not_started_by_brake_point";
    if (!line.segment_loop->target) return {};
    const ApproachTarget& target = *line.segment_loop->target;
    const auto refused = queue.segment_loop.memory.refused.find(target.segment);
    // A refusal holds for its own lap only; with the next lap_epoch the corner is open again. The
    // answer is one of the two constants, so the view never points into the stored string, which a
    // later refusal may replace.
    if (refused != queue.segment_loop.memory.refused.end() && refused->second.first == target.lap_epoch)
        return refused->second.second == yielded ? yielded : not_in_its_place;
    return target.contains(car_place(queue)) ? std::string_view() : not_in_its_place;
}

// There is one entry for each segment, and a newer refusal overwrites it. The reason is copied, as
// the view may not last.
void remember_refusal(QueueCore& queue, const CoachingMessage& line, std::string_view reason) {
    if (line.segment_loop->target)
        queue.segment_loop.memory.refused[line.segment_loop->target->segment] = {
            line.segment_loop->target->lap_epoch, std::string(reason)};
}

}
