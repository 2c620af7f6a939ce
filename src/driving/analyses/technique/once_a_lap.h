#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <utility>

namespace driving {

// For a fault that the driver repeats: one of a lap is told at once, and all are counted for a word at its
// end.
struct OnceALap {
    Cooldown cooldown;

    // Once for each fault
    [[nodiscard]] bool is_to_be_told(const Tick& tick) {
        ++count;
        if (!cooldown.start_if_due(tick.now, tick.cooldown_factor())) return false;
        ++spells;
        return !std::exchange(was_told, true);
    }
    // How many there were; none on the first lap, of which only a part was seen.
    [[nodiscard]] std::uint32_t lap_done() {
        was_told = false;
        const std::uint32_t all = std::exchange(count, 0);
        return std::exchange(saw_whole_lap, true) ? all : 0;
    }

    std::uint32_t count = 0;
    std::uint32_t spells = 0;  // of this session; faults that follow each other closely are one
    bool was_told = false, saw_whole_lap = false;
};

}
