#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// After a lap, how far it was off the best one, and where most of that was lost.
struct LapDifferential {
    void judge(const Tick& tick, Lines& lines);

private:
    Cooldown rest_{300};
};

}
