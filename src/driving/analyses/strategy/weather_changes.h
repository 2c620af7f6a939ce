#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

// Tells at once when rain begins or ends, and when the track turns wet or dries.
struct WeatherChanges {
    [[nodiscard]] static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

private:
    // Weather changes slowly, so it is held against what the driver was last told. After a line half a minute
    // goes by without a look at it: rain comes and goes.
    struct Watched {
        std::optional<float> told;
        std::optional<double> since;  // when it changed
        Cooldown rest{30};
    };
    Watched rain_, wetness_;
};

}
