#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

// Tells a driver who is being lapped how near the faster car is, and where to let it by.
struct BlueFlag {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool is_shown(const Tick& tick);

private:
    bool has_seen_ = false;             // ... this one
    std::optional<float> nearest_gap_;  // s, while it is shown
    Cooldown shown_line_{15}, yield_line_{8};
};

}
