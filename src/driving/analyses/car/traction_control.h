#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>

namespace driving {

// How hard traction control worked in the corner just driven: what to do about it depends on the driver's
// right foot. When it has had nothing to do for a whole lap, less of it would do.
struct TractionControl {
    void judge(const Tick& tick, Lines& lines);

private:
    enum class Skill : std::uint8_t { beginner, intermediate, advanced };
    struct Faults {
        double time;  // s
        std::uint32_t count;
    };
    Skill skill(const Tick& tick);
    void tell_high(const Tick& tick, Skill skill, Lines& lines);
    void tell_low(const Tick& tick, Lines& lines);

    std::deque<Faults> faults_;  // of the throttle foot, in the last minute
    std::map<std::uint8_t, Cooldown> corner_lines_;
    std::size_t quiet_corners_ = 0;  // one after the other
    Cooldown low_line_{300};
};

}
