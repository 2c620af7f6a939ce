#pragma once
#include "driving/corners/corner_sampler.h"
#include "driving/tick/tick.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

namespace driving {

// Why the coach kept quiet about the corners of a lap, and the engineer about the race: counted for the log,
// so that a silent lap can be explained.
class HeldBack {
public:
    void see(const Tick& tick);
    // Tells what was counted, and begins again. `how`: the lap ended otherwise than at the line.
    void end_lap(std::int32_t lap, std::string_view how = {});

private:
    // Of the turns that the analyses of a level had, and could not use
    struct Engineer {
        int level;
        std::uint32_t slots = 0, not_hot_lap = 0, level_off = 0;

        void see(const Tick& tick);
    };
    void see_corner(const Tick& tick);

    std::array<Engineer, 2> engineers_{{{5}, {6}}};
    std::optional<std::pair<std::uint8_t, CornerPhase>> place_;  // in which the car was last
    // How often the car came to the next part of a corner and nothing could be said, and for which reasons
    std::uint32_t phase_events_ = 0;
    std::uint32_t not_hot_lap_ = 0, in_battle_ = 0, out_lap_ = 0, in_pits_ = 0, no_level_ = 0, level_off_ = 0;
};

}
