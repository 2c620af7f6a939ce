#pragma once
#include "driving/tick/tick.h"

namespace driving {

// The other one chooses speed and line for both of them.
[[nodiscard]] inline bool is_behind_slower_car(const Tick& tick) {
    return tick.held_up || tick.hindrance == Hindrance::slower_car;
}

}
