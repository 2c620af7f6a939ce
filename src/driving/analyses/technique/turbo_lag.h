#pragma once
#include "driving/analyses/technique/throttle_history.h"
#include "driving/tick/cooldown.h"

namespace driving {

// Notices a turbo that has slowed down by the time the driver wants it.
struct TurboLag {
    void watch(const Tick& tick, const ThrottleHistory& history);

private:
    Cooldown same_{1};
};

}
