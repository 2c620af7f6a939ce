#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

namespace driving {

// Answers a driver who asks how the race stands: his place, the gaps and the lap, in one line.
struct RaceBriefing {
    void judge(const Tick& tick, Lines& lines, CoachingState& all);

private:
    Cooldown repeated_{5};  // a key that was pressed twice
};

// From any thread; the next tick answers.
void request_race_update(CoachingState& all);

}
