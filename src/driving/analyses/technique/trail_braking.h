#pragma once
#include "driving/analyses/technique/brake_gap.h"
#include "driving/analyses/technique/brake_release.h"
#include "driving/analyses/technique/brake_while_turning.h"

namespace driving {

// The way of the brake pedal into a corner.
struct TrailBraking {
    void watch(const Tick& tick) {
        turning_.watch(tick);
        gap_.watch(tick);
        release_.watch(tick);
    }
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const { gap_.publish(tick, snapshot); }

    // Of this session: hard braking while turning, gaps before turn-in, and spells of bad releases
    [[nodiscard]] std::array<std::uint32_t, 3> faults() const {
        return {turning_.faults, gap_.faults, release_.spells()};
    }

private:
    BrakeWhileTurning turning_;
    BrakeGap gap_;
    BrakeRelease release_;
};

}
