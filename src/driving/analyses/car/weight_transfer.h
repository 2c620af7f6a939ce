#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// Notices a calm car that is braked and turned in the same instant. Trail braking, where the load goes to the
// front first, is no fault.
struct WeightTransfer {
    void judge(const Tick& tick, Lines& lines);

private:
    bool is_calm_ = false;  // the car, in the last frame
    Cooldown line_{30};
};

}
