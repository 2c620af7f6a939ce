#pragma once
#include "driving/analyses/incidents/spin_watch.h"
#include "driving/session_figures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <map>
#include <utility>

namespace driving {

struct DrivingSnapshot;

// Compares how hard the car was leaned on in a corner with the most that the driver has dared there.
struct GripUse {
    static bool matters(const Tick& tick);
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    [[nodiscard]] float grip_today() const;
    float leaned_on(const Tick& tick);

    using ByCorner = std::map<std::uint8_t, float>;
    std::deque<std::pair<double, float>> lately_;  // when, and g to either side
    ByCorner now_, best_;                          // g, to the side
    ByCorner last_shares_;                         // of the best, on the last pass
    std::map<std::uint8_t, std::int32_t> low_on_;  // the last lap on which he used little there
    std::optional<std::uint8_t> corner_;           // of the last tick
    RunningMean shares_;                           // of the best
    SpinWatch spin_;
    Cooldown line_{120}, after_spin_{300};
};

}
