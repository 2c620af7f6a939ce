#pragma once
#include "driving/laps/lap_result.h"
#include "driving/tick/tick.h"

namespace driving {

struct CornerLessons {
    std::optional<CornerList> corrected;  // the same corners, better described
    bool stored_another_list = false;     // to be loaded, with its names
};

// What a good lap teaches about the corners of its track: which way they bend, and where they are. The list
// that was learned is only replaced when several laps agree on another one.
[[nodiscard]] CornerLessons learn_corners(const Tick& tick, const LapResult& lap, database::Database& db);

}
