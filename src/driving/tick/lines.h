#pragma once
#include "coaching/line.h"

#include <cstdint>
#include <vector>

namespace coaching {
struct MessageQueue;
}

namespace driving {

struct Analysis;
class Analyses;
struct Tick;

// Where the lines of an analysis go. A slow computer may cost a throttled one its place.
enum class Sink : std::uint8_t {
    throttled,
    direct,
    evidence  // nobody hears them: the corner coach speaks of what they say in his own words
};

// What the step has to say, in the order in which it was found. The queue hears it at the end of the work on
// a lap and at the end of the tick. Somebody else may hold the queue then: the lines stay, and go first next
// time.
class Lines {
public:
    void add(coaching::CoachingMessage line) { waiting_.push_back({std::move(line), source_}); }
    // Whose lines come next; null for those of no analysis.
    void come_from(const Analysis* source) { source_ = source; }

    // Those of an analysis that watches stay until its turn.
    void offer(coaching::MessageQueue& queue, Analyses& analyses, const Tick& tick);

    struct Found {
        coaching::CoachingMessage line;
        const Analysis* source;
    };
    [[nodiscard]] const std::vector<Found>& waiting() const { return waiting_; }

private:
    std::vector<Found> waiting_;
    const Analysis* source_ = nullptr;
};

// Level 1 lets all pass, 2 all but the low ones, 4 the high and critical ones.
[[nodiscard]] bool passes_throttle(coaching::Priority priority, int throttle_level);

}
