#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <deque>
#include <optional>

namespace driving {

// A lap that is lost beside the road, and a road that is not used up to its edges.
struct TrackLimits {
    void judge(const Tick& tick, Lines& lines);

private:
    void judge_lap(const Tick& tick, Lines& lines);
    void judge_width(const Tick& tick, Lines& lines);

    bool was_valid_ = false;  // the lap
    int lost_laps_ = 0;
    Cooldown lost_lap_line_{45}, width_line_{60};

    std::optional<double> turning_since_;
    std::optional<float> widest_;  // m from the middle of the road, in the corner that the car is in
    std::deque<float> corners_;    // the same of the last five
};

}
