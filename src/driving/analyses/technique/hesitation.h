#pragma once
#include "driving/analyses/technique/once_a_lap.h"
#include "driving/tick/lines.h"

#include <optional>

namespace driving {

// Notices half throttle on a straight. In a race, in the rain and on the way home there are good reasons for
// it.
struct Hesitation {
    void watch(const Tick& tick, Lines& lines);

    OnceALap line{.cooldown = {25}};

private:
    struct Stretch {
        double from, to;  // s
    };
    void judge(const Tick& tick, const Stretch& stretch, Lines& lines);
    std::optional<Stretch> stretch_;
};

}
