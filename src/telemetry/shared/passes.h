#pragma once
#include "telemetry/frame/session.h"

#include <vector>

namespace telemetry {

// Who drives past a car that has crashed has beaten nobody, unless he leads now. Speeds in one unit
[[nodiscard]] constexpr bool is_a_pass(int place, float speed, float speed_of_passed) {
    return place == 1 || 2 * speed_of_passed >= speed;
}

// Nobody is beaten who was slowing down for the pits, either. A game says that a car is in there only once it
// has slowed down, so the pass of a slower car waits until it is clear that that one drives on.
class PassesInDoubt {
public:
    [[nodiscard]] static constexpr bool is_in_doubt(float speed, float speed_of_passed) {
        return speed_of_passed < 0.9F * speed;
    }
    void add(BroadcastEvent pass, std::int32_t passed) { waiting_.push_back({std::move(pass), passed}); }

    // Those that have proved true. Times are ms on the session's clock. `is_none` gets both cars.
    template <typename IsNone>
    [[nodiscard]] std::vector<BroadcastEvent> settled(std::int32_t now, const IsNone& is_none) {
        constexpr std::int32_t turns_in_within = 3000;
        std::vector<BroadcastEvent> passes;
        std::erase_if(waiting_, [&](Waiting& each) {
            if (now < each.pass.time_ms) return true;
            const bool is_due = now - each.pass.time_ms >= turns_in_within;
            if (is_none(each.pass.car_index, each.passed, is_due)) return true;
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
