/*
 * Sees to it that one routine personal best at most is pending, and that it is said before the
 * next braking point. The gate supersede_personal_best removes older ones when a new one is
 * offered. follow_pb_window keeps the window up to date and drops lines that missed it, and
 * is_time_for_pb reads that window.
 */
#include "base/log.h"
#include "coaching/queue/offer.h"
#include "coaching/queue/track_position.h"

namespace coaching {

bool has_passed_braking_point(const QueueCore& queue) {
    // The way ahead shrinks until the point is passed, then jumps to almost a lap. On a 5000 m
    // lap, with the point at 400 m looked up from 100 m, 300 m were ahead: at 390 m it is 10, at
    // 410 m it is 4990, more than 350, so passed. The tolerance forgives a position that slips
    // back a little.
    constexpr double tolerance_m = 50;
    const Situation& car = queue.situation;
    return queue.pb_window && knows_place(car)
           && distance_forward(car.distance_m, queue.pb_window->at_m, car.lap_length_m)
                  > queue.pb_window->ahead_m + tolerance_m;
}

bool is_pb_line(const CoachingMessage& line) {
    return line.priority != Priority::critical && has(line, Trait::personal_best);
}

// Only the newest personal best counts.
Answer supersede_personal_best(Offer& offer) {
    QueueCore& queue = offer.queue;
    if (!is_pb_line(offer.line)) return Answer::pass;
    const auto lap = std::ranges::find(offer.line.values, "lap", &NamedValue::name);
    // The time makes two bests with the same key and lap differ, so the new one is not taken for a
    // repeat.
    offer.line.fingerprint = fingerprint(
        fmt::format("{}:{}:{}", offer.line.key, lap == offer.line.values.end() ? "" : lap->value, offer.now));
    if (queue.current && is_pb_line(queue.current->line) && queue.current->line.enqueued_at < offer.now) {
        if (was_heard(queue, offer.now))
            queue.current.reset();
        else
            cut_current(queue, "routine_pb_superseded");
    }
    for (const CoachingMessage& old : take_if(queue.waiting, is_pb_line))
        drop(queue, old, "routine_pb_superseded");
    return Answer::pass;
}

// It is said on the straight after the line, before the driver brakes again.
void follow_pb_window(QueueCore& queue) {
    if (std::ranges::none_of(queue.waiting, is_pb_line)) {
        // A line on its way to the driver has left the waiting list but still needs its window.
        const bool being_made = queue.current && is_pb_line(queue.current->line)
                                && (!queue.current->handed_over || queue.voice->line_in_flight);
        if (!being_made) queue.pb_window.reset();
        return;
    }
    // Tested against the old window, before the last line moves it on to the next corner; the
    // other way round a miss would go unnoticed.
    if (has_passed_braking_point(queue))
        for (const CoachingMessage& line : take_if(queue.waiting, is_pb_line)) {
            log_info("[LOOP] Routine PB missed its start/finish window seq={}", line.id);
            drop(queue, line, "routine_pb_window_missed");
        }
    queue.pb_window = next_corner(queue.situation);
}

bool is_time_for_pb(const QueueCore& queue) {
    return !queue.pb_window
           || (!has_passed_braking_point(queue) && !queue.segment_loop.holds_back
               && on_straight(queue.situation));
}

}
