#pragma once
#include "driving/session_figures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Corners in which the suspension hits its stops. Not in a race, where nothing can be done about it.
struct Suspension {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Corner {
        int frames = 0;                 // since it was last spoken of
        std::array<int, 4> at_stops{};  // of them, by wheel
        Cooldown line{120};
    };
    std::map<std::uint8_t, Corner> corners_;  // by number
    Cooldown line_{180};
    TimesPerLap front_, rear_;  // at the stops
};

}
