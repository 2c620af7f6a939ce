#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// What the track's temperature means for the tyres, early in a session and when it has changed.
struct TrackTemperature {
    static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

private:
    std::optional<std::int32_t> told_;  // °C
    Cooldown rest_{60};
};

}
