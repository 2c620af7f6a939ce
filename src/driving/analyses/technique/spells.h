#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/tick.h"

#include <cstdint>

namespace driving {

// How often the driver does something: faults that follow each other closely are one spell.
struct Spells {
    Cooldown same;

    void add(const Tick& tick) {
        ++of_lap;
        if (same.start_if_due(tick.now, tick.cooldown_factor())) ++of_session;
    }

    std::uint32_t of_lap = 0;      // faults
    std::uint32_t of_session = 0;  // spells
};

}
