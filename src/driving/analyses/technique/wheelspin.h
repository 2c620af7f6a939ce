#pragma once
#include "driving/analyses/technique/once_a_lap.h"
#include "driving/analyses/technique/throttle_history.h"
#include "driving/tick/lines.h"

namespace driving {

// Notices when traction control has to catch the throttle: a stab at the pedal, or wheels that keep spinning.
struct Wheelspin {
    void watch(const Tick& tick, const ThrottleHistory& history, Lines& lines);

    OnceALap spike_line{.cooldown = {20}};

private:
    void watch_spikes(const Tick& tick, double rate, Lines& lines);
    void watch_spinning(const Tick& tick, Lines& lines);

    Cooldown same_spike_{1};  // a foot that presses slowly rests on the way
    std::uint32_t spinning_frames_ = 0;
    Cooldown spinning_line_{45};
};

}
