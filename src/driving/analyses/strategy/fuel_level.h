#pragma once
#include "driving/analyses/strategy/reach.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// Warns in a race when fuel or energy will soon run out.
struct FuelLevel {
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    void judge_start(const Tick& tick, Lines& lines);
    void judge_last_lap(const Tick& tick, const Reach& reach, Lines& lines);
    void judge_without_litres(const Tick& tick, Lines& lines);

    std::optional<int> told_below_;  // so many laps of fuel
    bool told_short_start_ = false;
    bool told_tight_ = false;                    // on the last lap
    std::optional<std::int32_t> told_short_on_;  // a lap
    std::int32_t called_in_on_ = 0;              // a lap
    Cooldown critical_line_{90}, call_line_{10}, low_line_{120}, save_line_{180}, tight_line_{10},
        start_line_{10};
};

}
