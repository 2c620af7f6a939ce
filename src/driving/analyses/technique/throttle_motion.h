#pragma once
#include "driving/analyses/technique/throttle_history.h"
#include "driving/tick/cooldown.h"

namespace driving {

// The throttle wants one press, and a wheel that opens while it goes down.
struct ThrottleMotion {
    void watch(const Tick& tick, const ThrottleHistory& history);

    std::uint32_t pumps = 0;           // of this lap
    std::uint32_t pumping_spells = 0;  // of this session

private:
    void watch_pumping(const Tick& tick, const ThrottleHistory& history);
    void watch_wheel(const Tick& tick, const ThrottleHistory& history);

    Cooldown pumping_{1.5}, wheel_{1.5};  // it is still the same fault
    Cooldown same_spell_{30};
};

}
