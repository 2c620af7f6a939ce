#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// One sentence on the lap that has ended.
struct LapSummary {
    void judge(const Tick& tick, Lines& lines, Analyses& all);
};

}
