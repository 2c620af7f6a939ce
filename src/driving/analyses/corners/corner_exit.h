#pragma once
#include "database/coaching/struggles.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>

namespace driving {

// The speed at which the driver leaves each corner, beside the best shown there. Where it keeps
// being lost there is a struggle, also in the next sessions, until good exits show that it is overcome.
struct CornerExit {
    void judge(const Tick& tick, Lines& lines, Analyses& all);
    void lap_done(const Tick& tick);

    [[nodiscard]] static bool can_be_compared(const Tick& tick);

private:
    struct Shown {
        std::array<float, 2> best{};  // km/h, the highest first
        int passes = 0;               // of valid laps
    };
    struct Corner {
        std::array<Shown, 2> shown;     // in the dry, in the wet
        int good_exits = 0;             // in a row
        int exits = 0, poor_exits = 0;  // of laps at pace
        bool struggled = false, overcome = false, praised = false;
    };
    static void overcome(Corner& corner, const Tick& tick, Lines& lines);

    std::map<std::uint8_t, Corner> corners_;  // by number
    // Of this lap, which may be one into the pits
    std::map<std::uint8_t, std::optional<database::StruggleKey>> exits_;  // with a key where it was poor
    std::vector<Weaknesses::Fault> slow_exits_;
    std::vector<Weaknesses::Fault> proven_;  // of the last one, which was none
};

}
