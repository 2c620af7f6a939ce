#pragma once
#include "driving/tick/tick.h"

namespace driving {

// Notices a calm car that is braked and turned in the same instant. Trail braking, where the load goes to the
// front first, is no fault.
struct WeightTransfer {
    void judge(const Tick& tick);

private:
    bool is_calm_ = false;  // the car, in the last frame
};

}
