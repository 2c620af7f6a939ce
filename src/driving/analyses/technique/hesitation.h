#pragma once
#include "driving/analyses/technique/spells.h"

#include <optional>

namespace driving {

// Notices a foot that waits on half throttle on a straight. One that keeps feeding it in doesn't: a strong
// car without traction control takes no more. In a race, in the rain, on the way home and close to another
// car there are good reasons to wait.
struct Hesitation {
    void watch(const Tick& tick);

    Spells spells{{25}};

private:
    struct Stretch {
        double from, to;  // s
        float throttle;
    };
    void judge(const Tick& tick, const Stretch& stretch);
    std::optional<Stretch> stretch_;
};

}
