#pragma once
#include "driving/analyses/technique/once_a_lap.h"
#include "driving/session_figures.h"
#include "driving/tick/lines.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Notices a car that nobody holds: off the brake, and the driver does not turn in yet.
struct BrakeGap {
    std::uint32_t faults = 0;

    void watch(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Release {
        double time;  // s
        float speed;  // km/h
    };
    struct Longest {
        float metres = 0;
        std::uint8_t corner = 0;
    };
    void judge(const Tick& tick, const Release& release, Lines& lines);

    bool has_watched_ = false, is_braking_ = false;
    RunningMean metres_;
    std::optional<Release> released_;
    std::optional<Longest> longest_;  // of the lap, in a corner
    OnceALap line_{.cooldown = {30}};
};

}
