/*
 * Gives out a copy of the current line, or nothing when there is none.
 */
#include "coaching/queue/current_line.h"

#include "coaching/queue/core_access.h"

namespace coaching {

std::optional<CoachingMessage> current_line(MessageQueue& queue) {
    const std::optional<CurrentLine>& current = core_of(queue).current;
    return current ? std::optional(current->line) : std::nullopt;
}

}
