#include "driving/step/lines.h"

#include "driving/step/analysis.h"

#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

bool passes_throttle(Priority priority, int throttle_level) {
    if (throttle_level >= 4) return priority <= Priority::high;
    return throttle_level != 2 || priority != Priority::low;
}

void Lines::offer(coaching::MessageQueue& queue, CoachingState& records, int throttle_level, double now) {
    for (Found& found : std::exchange(waiting_, {})) {
        const bool may_go = found.source && found.source->sink == Sink::throttled;
        if (may_go && !passes_throttle(found.line.priority, throttle_level)) continue;
        const auto accepted = found.source ? found.source->accepted : nullptr;
        const CoachingMessage line = accepted ? found.line : CoachingMessage();
        if (queue.push(std::move(found.line), now) && accepted) accepted(records, line, now);
    }
}

}
