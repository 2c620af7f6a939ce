#pragma once
#include "setups/evidence/moment.h"

namespace setups::evidence {

// Wheels that lock under braking, or spin under power.
class Lockups {
public:
    void see(const Moment& moment, EventCounts& events) {
        constexpr float sliding = 0.12F;
        const telemetry::Wheels* told = moment.frame.slip_ratio.if_told();
        if (!told) return;
        const telemetry::Wheels& slip = *told;
        const bool braking = moment.frame.brake > 0.1F, powering = moment.frame.throttle > 0.2F;
        if (front_.begins(braking && std::fmin(slip[0], slip[1]) < -sliding)) ++events[Event::front_lockup];
        if (rear_.begins(braking && std::fmin(slip[2], slip[3]) < -sliding)) ++events[Event::rear_lockup];
        if (spin_.begins(powering && std::fmax(slip[2], slip[3]) > sliding)) ++events[Event::wheelspin];
    }

private:
    EventLatch front_, rear_, spin_;
};

}
