#include "driving/tick/lines.h"

#include "coaching/queue/message_queue.h"
#include "driving/tick/analyses.h"
#include "driving/tick/analysis.h"

#include <utility>

namespace driving {

using coaching::Priority;

bool passes_throttle(Priority priority, int throttle_level) {
    if (throttle_level >= 4) return priority <= Priority::high;
    return throttle_level != 2 || priority != Priority::low;
}

void Lines::add(coaching::CoachingMessage line, WhenHeard then) {
    if (source_ && (line.category.empty() || line.category.starts_with(':')))
        line.category.insert(0, source_->gate.lines.empty() ? source_->gate.category : source_->gate.lines);
    waiting_.push_back({std::move(line), std::move(then), source_});
}

void Lines::offer(coaching::MessageQueue& queue, Analyses& analyses, const Tick& tick) {
    for (Found& found : std::exchange(waiting_, {})) {
        const Analysis* source = found.source;
        if (source && source->watch && !is_due(source->cadence, tick)) {
            waiting_.push_back(std::move(found));
            continue;
        }
        const bool may_go = source && source->sink == Sink::throttled;
        if (may_go && !passes_throttle(found.line.priority, tick.throttle_level)) continue;
        // What he knows from another line is as good as told, and need not be offered again.
        const bool is_known = found.then && queue.is_known(found.line, tick.now);
        const bool is_taken = queue.push(std::move(found.line), tick.now);
        if (found.then && (is_taken || is_known))
            analyses.heard(found.then, {.at = tick.now, .in_other_words = !is_taken});
    }
}

}
