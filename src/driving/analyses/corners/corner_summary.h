#pragma once
#include "driving/corners/corner_scores.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace driving {

// On the straight behind one of the driver's worst corners: how its exit was, or else how it went beside the
// lap before.
class CornerSummary {
public:
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    void begin_lap(const Tick& tick);

    std::int32_t lap_ = -1;
    std::vector<std::uint8_t> worst_;  // empty: none stands out, and each may be told of
    std::vector<CornerPass> untold_;   // of this lap
    std::size_t lines_left_ = 0;
    std::map<std::uint8_t, Cooldown> lines_;  // by corner
    bool has_missed_corners_ = false;
};

}
