#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <deque>
#include <optional>

namespace driving {

// Notices a sharp lift in a fast corner: it takes the load off the rear, which may step out.
struct LiftOff {
    void observe(const Tick& tick);  // whatever the coach may say: the fault is on record
    void judge(const Tick& tick, Lines& lines);

private:
    struct Sample {
        double time;  // s
        float throttle;
    };
    struct Lift {
        double from, to;       // s
        float before, lowest;  // throttle
        coaching::TechniqueMoment at;
        float speed = 0;  // km/h, when it was over
        float slip = 0;   // of the rear tyres, rad
        bool is_over = false;
    };
    [[nodiscard]] std::optional<Lift> begin(const Tick& tick) const;
    static void follow(Lift& lift, const Tick& tick);
    void judge_lift(const Tick& tick, const Lift& lift);
    void tell(const Tick& tick, coaching::CoachingMessage line);
    void tell_of_slide(const Tick& tick, float slip, float speed);

    std::deque<Sample> throttle_;  // of the last moment
    std::optional<Lift> lift_;
    std::optional<coaching::CoachingMessage> found_;  // until its turn
    Cooldown line_{45};
};

}
