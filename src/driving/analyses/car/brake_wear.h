#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <optional>
#include <span>

namespace driving {

// Tells how much is left of the brake pads and discs, in the games that wear them.
struct BrakeWear {
    void judge(const Tick& tick, Lines& lines);

    struct Notice;

private:
    struct Sample {
        double time;  // s
        float pads;   // %, of the most worn
    };
    using Said = std::array<std::optional<double>, 3>;  // s, when each notice was given

    void project(const Tick& tick, float pads);
    static void tell(const Tick& tick, const telemetry::Wheels& left, std::span<const Notice> notices,
                     Said& said, Lines& lines);

    std::optional<Sample> sample_;
    bool pads_last_ = false;   // to the end of the session, as they wear now
    bool was_enough_ = false;  // low, but no reason for a stop
    Said pads_said_, discs_said_;
};

}
