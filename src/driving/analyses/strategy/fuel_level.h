#pragma once
#include "driving/analyses/strategy/reach.h"
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

namespace driving {

// Warns in a race when fuel or energy will soon run out.
struct FuelLevel {
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    void judge_last_lap(const Tick& tick, const Reach& reach, Lines& lines);

    Cooldown critical_line_{90}, low_line_{120}, save_line_{180};
};

}
