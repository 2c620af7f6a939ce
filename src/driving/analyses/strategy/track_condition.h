#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// How much grip the track gives: at the start of the session, and whenever that has changed for good.
struct TrackCondition {
    void judge(const Tick& tick, Lines& lines);

private:
    void tell(const Tick& tick, Lines& lines, std::string_view key);

    struct Change {
        std::int32_t grip;
        double since;
    };
    std::optional<std::int32_t> grip_;  // track_grip of the session
    std::optional<Change> coming_;
    Cooldown rest_{30};
};

}
