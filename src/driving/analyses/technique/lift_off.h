#pragma once
#include "driving/tick/tick.h"

#include <deque>
#include <optional>

namespace driving {

// Notices a sharp lift in a fast corner: it takes the load off the rear, which may step out.
struct LiftOff {
    void observe(const Tick& tick);

private:
    struct Sample {
        double time;  // s
        float throttle;
    };
    struct Lift {
        double from, to;       // s
        float before, lowest;  // throttle
        coaching::TechniqueMoment at;
        bool is_over = false;
    };
    [[nodiscard]] std::optional<Lift> begin(const Tick& tick) const;
    static void follow(Lift& lift, const Tick& tick);
    static void judge_lift(const Lift& lift, const Tick& tick);

    std::deque<Sample> throttle_;  // of the last moment
    std::optional<Lift> lift_;
};

}
