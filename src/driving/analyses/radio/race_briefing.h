#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// Answers a driver who asks how the race stands: the place, the gaps and the lap, in one line.
struct RaceBriefing {
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    Cooldown repeated_{5};  // a key that was pressed twice
};

}
