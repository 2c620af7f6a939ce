#pragma once
#include "driving/laps/lap_rows.h"

namespace driving {

// Gives every lap its row: closed where the line is crossed, completed when its time is known.
class LapTiming {
public:
    // Every tick, behind the sectors. Answers a lap that is complete.
    [[nodiscard]] std::optional<LapResult> step(const Tick& tick, const LapRows& rows);
    // Some games end the last sector a moment behind the line. True: it was that of the lap that waits.
    [[nodiscard]] bool takes_sector(const SectorEnd& sector);
    // The game is gone: no time will come for a lap that waits for one.
    void give_up(const LapRows& rows) { rows.abandon(awaits_time_, "disconnect"); }

private:
    std::optional<LapResult> awaits_time_;
};

}
