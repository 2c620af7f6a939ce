#pragma once
#include "setups/evidence/moment.h"

namespace setups::evidence {

// How often traction control and ABS step in, and the driver brakes hard. Cuts less than a second apart are
// one.
class Activations {
public:
    void see(const Moment& moment, EventCounts& events);

private:
    struct Aid {
        [[nodiscard]] bool steps_in(bool at_work, double now);

        bool was_at_work = false;
        std::optional<double> ended_at;
    };
    Aid tc_, abs_;
    EventLatch hard_braking_;
};

}
