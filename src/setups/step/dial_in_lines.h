#pragma once
#include "base/clock.h"
#include "coaching/line.h"
#include "setups/pipeline/applied_change.h"
#include "setups/pipeline/live_values.h"

#include <functional>

namespace setups {

// A line of the setup engineer on its way to the queue.
struct HeldLine {
    coaching::CoachingMessage line;
    VariantKey variant = {};
    // What it asks to dial in. With any it waits for the track, and is offered until it is taken or needless.
    std::vector<AppliedChange> targets = {};
    std::optional<Instant> not_before = {};
};

class HeldLines {
public:
    // An older line that asks for one of its rows gives way.
    void hold(HeldLine line);
    [[nodiscard]] bool is_empty() const { return lines_.empty(); }

    // Offers one line at most. Answers it when it is settled: the queue took it, or the driver has made the
    // change unasked.
    std::optional<HeldLine> step(const LiveCar& car, Instant now,
                                 const std::function<bool(const coaching::CoachingMessage&)>& offer);

private:
    std::vector<HeldLine> lines_;
};

}
