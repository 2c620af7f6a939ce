#pragma once
#include "driving/session_figures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>

namespace driving {

struct DrivingSnapshot;

// How hard traction control worked in the corner just driven: what to do about it depends on the driver's
// right foot. When it has had nothing to do for a whole lap, less of it would do.
struct TractionControl {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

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
    TimesPerLap tc_, abs_;  // that they step in
};

}
