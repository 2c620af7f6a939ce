#pragma once
#include "driving/analyses/technique/hesitation.h"
#include "driving/analyses/technique/throttle_motion.h"
#include "driving/analyses/technique/turbo_lag.h"
#include "driving/analyses/technique/wheelspin.h"

namespace driving {

struct DrivingSnapshot;

// The way of the throttle pedal out of a corner and down the straight.
struct Throttle {
    void observe(const Tick& tick) { history_.add(tick); }
    void watch(const Tick& tick);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

    // How often the foot has done what it should not, in this session
    struct Faults {
        std::uint32_t stabs = 0, hesitations = 0, pumping = 0;
    };
    [[nodiscard]] Faults spells() const {
        return {wheelspin_.stabs.of_session, hesitation_.spells.of_session, motion_.pumping_spells};
    }

private:
    bool has_watched_ = false;
    ThrottleHistory history_;
    Wheelspin wheelspin_;
    Hesitation hesitation_;
    ThrottleMotion motion_;
    TurboLag turbo_lag_;
};

}
