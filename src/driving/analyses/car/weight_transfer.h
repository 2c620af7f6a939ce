#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

namespace driving {

// Notices braking in the middle of a corner: the front tyres cannot do both.
struct WeightTransfer {
    void judge(const Tick& tick, Lines& lines);

private:
    bool has_settled_ = true;  // the car, since the last time
    Cooldown line_{45};
};

}
