#pragma once
#include "telemetry/frame/session.h"

#include <vector>

namespace telemetry {

// Who drives past a car that has spun, crashed or broken down has beaten nobody. Speeds in one unit
[[nodiscard]] constexpr bool is_past_a_wreck(float speed, float speed_of_passed) {
    return 2 * speed_of_passed < speed;
}
// Worth telling: a new leader always is.
[[nodiscard]] constexpr bool is_a_pass(int place, float speed, float speed_of_passed) {
    return place == 1 || !is_past_a_wreck(speed, speed_of_passed);
}

// Nobody is beaten who was slowing down for the pits, either. A game says that a car is in there only once it
// has slowed down, so the pass of a slower car waits until it is clear that that one drives on.
class PassesInDoubt {
public:
    [[nodiscard]] static constexpr bool is_in_doubt(float speed, float speed_of_passed) {
        return speed_of_passed < 0.9F * speed;
    }
    void add(BroadcastEvent pass, std::int32_t passed) { waiting_.push_back({std::move(pass), passed}); }

    // Those that have proved true. Times are ms on the session's clock. `is_none` gets it and who was passed.
    template <typename IsNone>
    [[nodiscard]] std::vector<BroadcastEvent> settled(std::int32_t now, const IsNone& is_none) {
        constexpr std::int32_t turns_in_within = 3000;
        std::vector<BroadcastEvent> passes;
        std::erase_if(waiting_, [&](Waiting& each) {
            if (now < each.pass.time_ms) return true;
            const bool is_due = now - each.pass.time_ms >= turns_in_within;
            if (is_none(each.pass, each.passed, is_due)) return true;
            if (!is_due) return false;
            passes.push_back(std::move(each.pass));
            return true;
        });
        return passes;
    }

private:
    struct Waiting {
        BroadcastEvent pass;
        std::int32_t passed;  // the car
    };
    std::vector<Waiting> waiting_;
};

}
