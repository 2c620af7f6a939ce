#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <set>
#include <string>
#include <utility>

namespace driving {

// A place that the driver has won or lost, and what the race asks in the place that is held: to
// attack, to defend or to bring it home.
struct PositionStrategy {
    static bool is_on(const Tick& tick);
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    Cooldown rest_{30};
    Cooldown announcement_{3};    // it is offered until there is room for it
    std::int32_t announced_ = 0;  // until he has heard it
    // In this lap: "attack" or "hold", and in which place. The same is told once, whatever comes in between.
    std::set<std::pair<std::string, std::int32_t>> advised_;
    std::int32_t lap_ = 0;
};

}
