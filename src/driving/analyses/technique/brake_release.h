#pragma once
#include "driving/analyses/technique/spells.h"

#include <deque>
#include <optional>
#include <span>

namespace driving {

// Whether the brake was released slowly and in one motion.
struct BrakeRelease {
    void watch(const Tick& tick);
    [[nodiscard]] std::uint32_t spells() const { return spells_.of_session; }

    struct Sample {
        double time;  // s
        float brake;
    };

private:
    void judge(const Tick& tick, std::span<const Sample> release);

    std::deque<Sample> samples_;  // of the last moment
    float peak_ = 0;
    std::optional<double> began_;  // s
    Spells spells_{{45}};
};

}
