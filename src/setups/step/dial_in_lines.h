#pragma once
#include "base/clock.h"
#include "coaching/queue/message_queue.h"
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
    // The same line for other targets: the driver may not have loaded the file that they were counted from.
    std::function<std::optional<coaching::CoachingMessage>(std::span<const AppliedChange>)> describe = {};
    // What is left to say when the driver has made those changes unasked
    std::optional<coaching::CoachingMessage> rest = {};
    std::optional<Instant> not_before = {};
    bool is_owed = false;  // is offered until it is taken, too
    // Waits until the car stands in its box: elsewhere the driver can do nothing about it.
    bool is_for_box = false;
    // ... but who left before he could hear it would drive a whole run without knowing.
    bool is_for_out_lap = false;
    bool is_for_grid = false;  // from the formation lap on it is too late

    [[nodiscard]] bool is_timely(const LiveCar& car) const {
        if (is_for_grid) return car.is_on_grid;
        if (is_for_box) return car.is_parked || (is_for_out_lap && car.has_just_left);
        return targets.empty() || car.is_driving;
    }
};

class HeldLines {
public:
    // An older line that asks for one of its rows gives way, and of those for the box the last one counts.
    void hold(HeldLine line);
    [[nodiscard]] bool is_empty() const { return lines_.empty() && taken_.empty(); }

    // Offers one line at most. Answers it when it is settled: the queue took it, or the driver has made the
    // change unasked.
    std::optional<HeldLine> step(const LiveCar& car, Instant now,
                                 const std::function<bool(const coaching::CoachingMessage&)>& offer);

    // The queue may keep a line for minutes. What the driver has dialled in by then he need not hear.
    void withdraw_needless(const LiveCar& car, coaching::MessageQueue& queue);

private:
    struct Taken {
        HeldLine held;
        bool is_replaced = false;
    };

    void hold_rest_of(HeldLine& held);

    std::vector<HeldLine> lines_;
    std::vector<Taken> taken_;  // with targets, by the queue
};

}
