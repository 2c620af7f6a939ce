#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace driving {

// Outside races: whether the wet laps get faster, and how alike they are.
struct WetPace {
    void judge(const Tick& tick, Lines& lines);

private:
    bool tell_progress(Lines& lines);
    void tell_consistency(Lines& lines);

    struct Progress {
        std::size_t laps;
        double gain;  // s
    };
    std::int64_t session_ = 0;
    std::vector<double> times_;  // s, of the clean laps since it has been wet
    std::optional<Progress> told_progress_;
    std::optional<std::size_t> told_consistency_;  // laps
};

}
