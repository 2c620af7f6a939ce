#pragma once
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

// Tyres that brake hard cannot turn: notices full braking with the wheel already turned.
struct BrakeWhileTurning {
    void watch(const Tick& tick);

    std::uint32_t faults = 0;

private:
    struct Stretch {
        double from = 0, to = 0;  // s
        coaching::TechniqueMoment at;
    };
    void judge(const Tick& tick, const Stretch& stretch);

    std::optional<Stretch> stretch_;
};

}
