#pragma once
#include "driving/session_figures.h"
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

struct DrivingSnapshot;

// Notices time between the pedals: a car that rolls, or a throttle that neither drives it nor lets it slow
// down. A driver who was asked to save fuel does that on purpose.
struct Coasting {
    void watch(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Stretch {
        double from = 0, to = 0;            // s
        float speed_before = 0, speed = 0;  // km/h
        coaching::TechniqueMoment at;       // where it began

        [[nodiscard]] float speed_lost() const { return speed_before - speed; }
    };
    static void extend(std::optional<Stretch>& stretch, const Tick& tick);
    void judge_rolling(const Tick& tick, const Stretch& stretch);
    void judge_half_throttle(const Tick& tick, const Stretch& stretch);
    void count(double seconds);

    std::optional<SessionFigures::Coasts> all_;  // none: it has not watched yet
    std::optional<Stretch> rolling_, half_throttle_;
};

}
