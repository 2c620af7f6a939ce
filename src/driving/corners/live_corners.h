#pragma once
#include "driving/corners/corner_scores.h"
#include "driving/tick/tick.h"

namespace driving {

// How the corners of one list are driven. Of no use with another list.
struct DrivenCorners {
    void begin_lap(bool is_race);

    std::vector<CornerSampler> under_way;
    CornerScores scores;
    std::optional<CornerPass> last_pass;
    std::vector<std::uint8_t> priority;  // the driver's worst
    std::optional<bool> lap_began_wet;
};

// Every tick: a corner that the car has left becomes tick.corner and a row.
void follow_corners(DrivenCorners& corners, Tick& tick);

// What is stored about corners follows them to the numbers of tick.corners.
void carry_corner_history(const Tick& tick, std::optional<std::string> layout);

}
