#pragma once
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <array>
#include <deque>
#include <optional>

namespace driving {

// One side or one end of the car whose tyres run hotter than the others.
struct TyreBalance {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

private:
    struct Side;
    [[nodiscard]] bool comes_from_track(const Side& side) const;

    std::deque<telemetry::Wheels> samples_;  // °C, one a corner
    double left_s_ = 0, right_s_ = 0;        // in which the corners loaded the tyres of that side
    std::optional<double> last_;
    Cooldown line_{300};
    std::array<Cooldown, 4> sides_{Cooldown{600}, Cooldown{600}, Cooldown{600}, Cooldown{600}};
};

}
