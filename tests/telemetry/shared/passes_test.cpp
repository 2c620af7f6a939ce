/*
 * Lets two cars swap places at a fixed pace and checks which passes are told, and when. A pass is
 * either returned by add at once or held back and handed out later by settled, so the loop asks
 * both at every step. Whatever was left out, the last pass told must name the car that ended up
 * ahead.
 */
#include "telemetry/shared/passes.h"

#include <gtest/gtest.h>

namespace telemetry {
namespace {

// Two swap places several times, and then the last one stays ahead.
TEST(ToldPasses, of_two_who_fight_are_few_and_end_with_who_is_ahead) {
    struct Case {
        std::int32_t every, swaps;  // ms
        std::vector<std::int32_t> told;
    };
    // With swaps at 0 and 1500 the second is told at 4500, after standing for 3 s. Seven swaps end
    // with car 1 ahead, as already told at 0, so nothing follows.
    for (const Case& each : std::vector<Case>{{1500, 2, {0, 4500}},
                                              {4000, 2, {0, 7000}},
                                              {4000, 3, {0, 7000, 19'000}},
                                              {1500, 7, {0}},
                                              {5000, 12, {0, 8000, 20'000, 28'000, 40'000, 48'000}},
                                              {20'000, 3, {0, 20'000, 40'000}}}) {
        ToldPasses passes;
        std::vector<std::int32_t> told;
        std::int32_t ahead = 0;
        const auto tell = [&](const BroadcastEvent& pass) {
            told.push_back(pass.time_ms);
            ahead = pass.car_index;
        };
        for (std::int32_t now = 0; now < 90'000; now += 100) {
            // Even swaps are won by car 1 and odd ones by car 2, which makes 3 - passer the other
            // car.
            const std::int32_t swap = now / each.every, passer = 1 + swap % 2;
            if (now % each.every == 0 && swap < each.swaps)
                if (const auto pass = passes.add({.time_ms = now, .car_index = passer}, 3 - passer, false))
                    tell(*pass);
            for (const BroadcastEvent& pass : passes.settled(now, [](auto&&...) { return false; }))
                tell(pass);
        }
        EXPECT_EQ(told, each.told) << each.swaps << " every " << each.every;
        EXPECT_EQ(ahead, 1 + (each.swaps - 1) % 2);
    }
}

}
}
