#pragma once
#include "driving/analyses/technique/once_a_lap.h"
#include "driving/tick/lines.h"

#include <deque>
#include <optional>
#include <span>

namespace driving {

// Whether the brake was released slowly and in one motion.
struct BrakeRelease {
    void watch(const Tick& tick, Lines& lines);
    void lap_done(Lines& lines);
    [[nodiscard]] std::uint32_t spells() const { return line_.spells; }

    struct Sample {
        double time;  // s
        float brake;
    };

private:
    void judge(const Tick& tick, std::span<const Sample> release, Lines& lines);

    std::deque<Sample> samples_;  // of the last moment
    float peak_ = 0;
    std::optional<double> began_;  // s
    OnceALap line_{.cooldown = {45}};
};

}
