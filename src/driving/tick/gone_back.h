#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/tick.h"

namespace driving {

// Whether a flashback has just taken him back. What the game tells only twice a second is then still that of
// before.
class GoneBack {
public:
    [[nodiscard]] bool step(const Tick& tick) {
        if (tick.frame_tick.events.flashback) just_now_.start(tick.now);
        return !just_now_.is_due(tick.now);
    }

private:
    Cooldown just_now_{1};
};

}
