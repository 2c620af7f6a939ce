#pragma once
#include "driving/analyses/radio/place_changes.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

// A place that the driver has won or lost, and what the race asks in the place that is held: to
// attack, to defend or to bring it home.
struct PositionStrategy {
    static bool is_on(const Tick& tick);
    void observe(const Tick& tick) { changes_.observe(tick); }
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    std::optional<coaching::CoachingMessage> announcement(const Tick& tick, Analyses& all);

    PlaceChanges changes_{7};
    std::int32_t announced_ = 0;  // the last place that the driver knows of
    Cooldown rest_{30};
    struct Advised {
        std::string what;  // "attack", "hold"
        std::int32_t position = 0, lap = 0;
        bool operator==(const Advised&) const = default;
    } advised_;  // the same is told once a lap
};

}
