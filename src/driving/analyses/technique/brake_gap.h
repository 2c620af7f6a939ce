#pragma once
#include "driving/analyses/technique/spells.h"
#include "driving/session_figures.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Notices a car that nobody holds: off the brake, and the driver does not turn in yet.
struct BrakeGap {
    std::uint32_t faults = 0;

    void watch(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Release {
        double time;  // s
        float speed;  // km/h
    };
    void judge(const Tick& tick, const Release& release);

    bool has_watched_ = false;
    float peak_ = 0;  // of the brake, while he is on it
    RunningMean metres_;
    std::optional<Release> released_;
};

}
