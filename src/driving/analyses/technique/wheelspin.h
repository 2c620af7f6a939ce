#pragma once
#include "driving/analyses/technique/spells.h"
#include "driving/analyses/technique/throttle_history.h"

namespace driving {

// Notices when traction control has to catch the throttle: a stab at the pedal, or wheels that keep spinning.
struct Wheelspin {
    void watch(const Tick& tick, const ThrottleHistory& history);

    Spells stabs{{20}};

private:
    void watch_spikes(const Tick& tick, double rate);
    void watch_spinning(const Tick& tick);

    Cooldown same_spike_{1};  // a foot that presses slowly rests on the way
    std::uint32_t spinning_frames_ = 0;
};

}
