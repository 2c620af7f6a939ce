#pragma once
#include "driving/analyses/technique/throttle_history.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"

namespace driving {

// The throttle wants one press, and a wheel that opens while it goes down.
struct ThrottleMotion {
    void watch(const Tick& tick, const ThrottleHistory& history, Lines& lines);

    std::uint32_t pumps = 0;           // of this lap
    std::uint32_t pumping_spells = 0;  // of this session

private:
    void watch_pumping(const Tick& tick, const ThrottleHistory& history, Lines& lines);
    void watch_wheel(const Tick& tick, const ThrottleHistory& history, Lines& lines);

    Cooldown pumping_{1.5}, pumping_line_{30};  // the first one: it is still the same fault
    Cooldown wheel_{1.5}, wheel_line_{25};
};

}
