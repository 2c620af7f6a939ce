#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <set>
#include <string>

namespace driving {

struct SectorComparison;

// One sentence on the lap that has ended.
struct LapSummary {
    void judge(const Tick& tick, Lines& lines, Analyses& all);
    void new_session() {}  // an evening has several

private:
    void summarise_slower_lap(const Tick& tick, const SectorComparison& by_sector, Lines& lines) const;

    // Where the driver was told that he loses the most. His best may have been luck, and stays the best.
    std::set<std::pair<std::string, std::size_t>> told_;  // track and sector
};

}
