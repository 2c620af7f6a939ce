#pragma once
#include "driving/step/lines.h"
#include "driving/step/tick.h"

namespace driving {

// One sentence on the lap that has ended.
struct LapSummary {
    void judge(const Tick& tick, Lines& lines);
};

}
