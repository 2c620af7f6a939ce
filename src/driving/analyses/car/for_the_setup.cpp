/*
 * Collects figures for the setup from the driver's corners and from other analyses, and copies
 * them into the snapshot. The corner speeds are means over the current lap, while the faults and
 * the wear differences are taken over anew in judge and outlast the lap.
 */
#include "driving/analyses/car/for_the_setup.h"

#include "driving/analyses/technique/throttle.h"
#include "driving/analyses/technique/trail_braking.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"
#include "driving/tick/analyses.h"

namespace driving {

void ForTheSetup::observe(const Tick& tick) {
    if (!tick.corner) return;
    const auto& row = tick.corner->row;
    CornerSpeeds mean = figures_.corner_speeds.value_or(CornerSpeeds{});
    ++corners_;
    // A running mean without a stored sum: 100 and then 120 give 100 + 20 / 2 = 110. The count
    // must go up first, or the first corner would divide by zero.
    mean.entry += (row.entry_speed - mean.entry) / corners_;
    mean.apex += (row.apex_speed - mean.apex) / corners_;
    mean.exit += (row.exit_speed - mean.exit) / corners_;
    mean.slowest += (std::min({row.entry_speed, row.apex_speed, row.exit_speed}) - mean.slowest) / corners_;
    figures_.corner_speeds = mean;
}

void ForTheSetup::judge(const Tick& tick, Lines&, Analyses& all) {
    const auto [stabs, hesitations, pumping] = all.get<Throttle>().spells();
    figures_.throttle_faults = {stabs, hesitations, pumping};
    figures_.brake_faults = all.get<TrailBraking>().faults();
    tick.coaching_state.stint.try_with([&](const StintTracker& stint) {
        figures_.wear_difference = {stint.pair_asymmetry(0, 1), stint.pair_asymmetry(2, 3)};
    });
}

// With the count back at 0, the next corner's speeds become the whole mean.
void ForTheSetup::lap_done(const Tick&) {
    figures_.corner_speeds.reset();
    corners_ = 0;
}

void ForTheSetup::publish(const Tick&, DrivingSnapshot& snapshot) const { snapshot.for_the_setup = figures_; }

}
