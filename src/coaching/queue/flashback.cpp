/*
 * Drops the lines about mishaps after the driver has gone back to an earlier moment. It searches
 * the waiting, dynamic and both held lists, and leaves the current line alone.
 */
#include "coaching/queue/flashback.h"

#include "coaching/queue/core_access.h"
#include "coaching/queue/lines.h"
#include "coaching/queue/triggers.h"
#include "coaching/trigger.h"

#include <algorithm>
#include <array>

namespace coaching {

namespace {

// A line counts by its trait, by its trigger or by how its key begins.
bool tells_mishap(const CoachingMessage& line) {
    constexpr std::array<std::string_view, 3> beginnings{"incident.", "recovery.",
                                                         "radio.pit_call_drive_through"};
    return has(line, Trait::position) || line.trigger == Trigger::risk_damage
           || std::ranges::any_of(beginnings, [&](auto start) { return line.key.starts_with(start); });
}

}

void take_back_mishaps(MessageQueue& queue) {
    QueueCore& core = core_of(queue);
    for (LineList* lines : {&core.waiting, &core.dynamic, &core.corner_held, &core.budget_held})
        for (const CoachingMessage& line : take_if(*lines, tells_mishap)) drop(core, line, "flashback");
}

}
