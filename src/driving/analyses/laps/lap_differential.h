#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

namespace driving {

// After a lap, how far it was off the best one, and where most of that was lost.
struct LapDifferential {
    void judge(const Tick& tick, Lines& lines);

private:
    Cooldown rest_{300};
};

}
