#pragma once
#include "driving/tick/tick.h"

namespace driving {

// Who shifts up by hand has to lift for it. `lifted`: when he did; by now he is in neutral, or a gear higher.
[[nodiscard]] inline bool is_shift_by_hand(const coaching::TechniqueMoment& lifted, const Tick& tick) {
    const std::int32_t gear = tick.frame.gear;
    return gear > lifted.gear || (gear == 0 && lifted.gear > 0);
}

}
