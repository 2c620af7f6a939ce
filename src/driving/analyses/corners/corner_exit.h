#pragma once
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <cstdint>
#include <map>

namespace driving {

// The speed at which the driver leaves each corner, beside the best shown there. Where it keeps
// being lost there is a struggle, also in the next sessions, until a good exit shows that it is overcome.
struct CornerExit {
    void judge(const Tick& tick, Lines& lines, Analyses& all);

    [[nodiscard]] static bool can_be_compared(const Tick& tick);

private:
    struct Corner {
        float best = 0;  // km/h
        int passes = 0;  // of valid laps
        bool struggled = false, overcome = false;
    };
    static void struggle(Corner& corner, const Tick& tick, Analyses& all);
    static void overcome(Corner& corner, const Tick& tick, Lines& lines);

    std::map<std::uint8_t, Corner> corners_;  // by number
};

}
