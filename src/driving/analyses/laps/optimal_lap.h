#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <cstddef>
#include <optional>

namespace driving {

// The lap that the driver's best sectors of this session would make, and what is left of it.
struct OptimalLap {
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] std::optional<double> time() const;  // s
    // What the best lap of this session lacks to it, or to an older best lap; none when that is hardly
    // anything.
    [[nodiscard]] std::optional<double> shown_gain(std::optional<double> best_ever) const;

private:
    using Sectors = std::array<double, 3>;  // s
    struct BestLap {
        double time;
        Sectors sectors;
    };
    void tell(const Tick& tick, Lines& lines, double gain) const;

    std::optional<Sectors> best_sectors_;
    std::optional<BestLap> best_lap_;
    Cooldown rest_{600};
    double told_gain_ = 0;  // s
};

}
