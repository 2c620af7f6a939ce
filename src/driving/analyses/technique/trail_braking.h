#pragma once
#include "driving/analyses/technique/brake_gap.h"
#include "driving/analyses/technique/brake_release.h"
#include "driving/analyses/technique/brake_while_turning.h"

namespace driving {

// The way of the brake pedal into a corner.
struct TrailBraking {
    void watch(const Tick& tick, Lines& lines) {
        turning_.watch(tick, lines);
        gap_.watch(tick, lines);
        release_.watch(tick, lines);
    }
    void lap_done(const Tick& tick, Lines& lines) {
        gap_.lap_done(tick, lines);
        release_.lap_done(lines);
    }
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const { gap_.publish(tick, snapshot); }

    // Of this session: hard braking while turning, gaps before turn-in, and releases that were worth a word
    [[nodiscard]] std::array<std::uint32_t, 3> faults() const {
        return {turning_.faults, gap_.faults, release_.spells()};
    }

private:
    BrakeWhileTurning turning_;
    BrakeGap gap_;
    BrakeRelease release_;
};

}
