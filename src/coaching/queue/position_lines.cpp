/*
 * Lets a new line about the driver's place replace the older position lines, both held and queued.
 * The new line inherits the latest deadline among them, so replacing does not shorten the wait.
 */
#include "coaching/queue/lines.h"

namespace coaching {

namespace {

bool is_position_line(const CoachingMessage& line) { return has(line, Trait::position); }

void outlive(CoachingMessage& newest, const CoachingMessage& old) {
    // Needs enqueued_at of both. Old from 100 with 30 s ends at 130; newest from 110 with 10 s
    // gets 20 s, and ends at 130 too.
    newest.wait_limit_s =
        std::max(newest.wait_limit_s, old.enqueued_at + old.wait_limit_s - newest.enqueued_at);
}

}

void supersede_held_positions(QueueCore& queue, CoachingMessage& newest, double now) {
    if (!tells_place(newest)) return;
    for (LineList* held : {&queue.corner_held, &queue.budget_held})
        for (const CoachingMessage& old : take_if(*held, is_position_line)) {
            outlive(newest, old);
            refuse(queue, old, "position_superseded", now);
        }
}

void supersede_queued_positions(QueueCore& queue, CoachingMessage& newest, std::uint64_t except_id) {
    if (!tells_place(newest)) return;
    for (const CoachingMessage& old : take_if(queue.waiting, [&](const CoachingMessage& line) {
             return is_position_line(line) && line.id != except_id;
         })) {
        outlive(newest, old);
        drop(queue, old, "position_superseded");
        // All superseded lines have left the list by now, so they don't count as waiting.
        forget_family_unless_waiting(queue, old);
    }
}

}
