#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// Writes down once a minute what reaches the analyses of the pedals: it tells why they found nothing.
struct PedalLog {
    void judge(const Tick& tick, Lines& lines);

private:
    Cooldown entry_{60};
};

}
