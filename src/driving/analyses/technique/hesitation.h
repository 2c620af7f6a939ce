#pragma once
#include "driving/analyses/technique/spells.h"

#include <optional>

namespace driving {

// Notices half throttle on a straight. In a race, in the rain and on the way home there are good reasons for
// it.
struct Hesitation {
    void watch(const Tick& tick);

    Spells spells{{25}};

private:
    struct Stretch {
        double from, to;  // s
    };
    void judge(const Tick& tick, const Stretch& stretch);
    std::optional<Stretch> stretch_;
};

}
