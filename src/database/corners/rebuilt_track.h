#pragma once
#include "database/corners/corner_lists.h"

namespace database {

struct TrackBefore {
    std::span<const names::CornerDefinition> corners;
    float lap_length = 0;  // metres
};

// An update of the game may have rebuilt a track and kept its name: nobody can drive the old times any more,
// and no corner is where it was. Then all that was driven before becomes that of a layout of its own, named
// by its days, with its bests, goals and lessons. Whether it was so. Part of save_learned_corners and its
// transaction.
Result<bool> set_rebuilt_track_apart(Database& db, const LearnedList& list, const TrackBefore& before,
                                     const TrackBefore& now);

}
