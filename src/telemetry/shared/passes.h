#pragma once
#include "telemetry/frame/session.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>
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

// Which passes are told, and when. Times are ms on the session's clock.
//
// Nobody is beaten who was slowing down for the pits, either. A game says that a car is in there only once it
// has slowed down, so the pass of a slower car waits until it is clear that that one drives on.
//
// Two who fight may swap places in every corner. Who answers a pass is told once he has kept the place for a
// moment, and what they do to each other after that only now and then.
class ToldPasses {
public:
    [[nodiscard]] static constexpr bool is_in_doubt(float speed, float speed_of_passed) {
        return speed_of_passed < 0.9F * speed;
    }

    // The pass, if it is told at once
    [[nodiscard]] std::optional<BroadcastEvent> add(BroadcastEvent pass, std::int32_t passed,
                                                    bool is_in_doubt) {
        constexpr std::int32_t a_moment = 3000, now_and_then = 12'000;
        const std::int32_t now = pass.time_ms, passer = pass.car_index;
        const Pair pair = std::minmax(passer, passed);
        std::erase_if(waiting_, [&](const Waiting& each) { return each.pair() == pair; });
        const auto [known, is_first] = fights_.try_emplace(pair);
        Fight& fight = known->second;
        const bool goes_on = !is_first && now >= fight.told_at && now - fight.told_at < now_and_then;
        if (goes_on && fight.ahead == passer) return std::nullopt;  // nobody has heard that he was behind
        if (!goes_on) fight = {.ahead = is_in_doubt ? passed : passer, .told_at = now};
        if (!goes_on && !is_in_doubt) return pass;
        const std::int32_t quiet_until = fight.is_answered ? fight.told_at + now_and_then : now;
        waiting_.push_back({std::move(pass), passed, std::max(now + a_moment, quiet_until), goes_on});
        return std::nullopt;
    }

    // Those that have proved true. `is_none` gets the pass, who was passed, and whether it is due.
    template <typename IsNone>
    [[nodiscard]] std::vector<BroadcastEvent> settled(std::int32_t now, const IsNone& is_none) {
        std::vector<BroadcastEvent> passes;
        std::erase_if(waiting_, [&](Waiting& each) {
            if (now < each.pass.time_ms) return true;
            const bool is_due = now >= each.due;
            if (is_none(each.pass, each.passed, is_due)) return true;
            if (!is_due) return false;
            fights_[each.pair()] = {each.pass.car_index, now, each.is_answer};
            each.pass.time_ms = now;  // when it is news
            passes.push_back(std::move(each.pass));
            return true;
        });
        return passes;
    }

private:
    using Pair = std::pair<std::int32_t, std::int32_t>;
    struct Waiting {
        BroadcastEvent pass;
        std::int32_t passed;  // the car
        std::int32_t due;
        bool is_answer;

        [[nodiscard]] Pair pair() const { return std::minmax(pass.car_index, passed); }
    };
    struct Fight {
        std::int32_t ahead = 0;  // the car, as far as anybody was told
        std::int32_t told_at = 0;
        bool is_answered = false;
    };
    std::vector<Waiting> waiting_;
    std::map<Pair, Fight> fights_;
};

}
