#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <optional>

namespace driving {

// Tells at once when rain begins or ends, and when the track turns wet or dries.
struct WeatherChanges {
    void judge(const Tick& tick, Lines& lines);

private:
    // One line, and half a minute without a look at it: rain comes and goes.
    struct Watched {
        std::optional<float> before;
        Cooldown rest{30};
    };
    Watched rain_, wetness_;
};

}
