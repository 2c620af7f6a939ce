#pragma once
#include "driving/session_figures.h"
#include "driving/tick/tick.h"

#include <cstddef>
#include <cstdint>

namespace driving {

struct DrivingSnapshot;

// How often the electronics step in
struct TractionControl {
    void observe(const Tick& tick);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    TimesPerLap tc_, abs_;  // that they step in
};

}
