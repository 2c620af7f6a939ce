#pragma once
#include "drive.h"

#include <string>
#include <vector>

namespace simulator {

// What iRacing's text says beside the drivers.
struct IracingWeekend {
    std::vector<Kind> sessions;  // the last one runs
    std::vector<int> places;     // of each car as the game has them; 0: none yet
    std::vector<int> grid;       // the cars in its order; empty: no race
};
// Who only watches is in the list of drivers, too, behind all others.
[[nodiscard]] inline int iracing_own_entry(const Moment& moment) {
    return moment.is_watched ? static_cast<int>(moment.cars.size()) : moment.player;
}
[[nodiscard]] std::string iracing_text(const Moment& moment, const IracingWeekend& weekend);

inline constexpr double iracing_red_line = 9250;
inline constexpr double iracing_tank = 150, iracing_tank_allowed = 0.8;  // l, and what may be filled of it

}
