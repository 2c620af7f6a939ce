#pragma once
#include "driving/setup_figures.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

class Analyses;
struct DrivingSnapshot;

// Says nothing: it gathers the figures of the others for the setup engineer.
struct ForTheSetup {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines, Analyses& all);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    SetupFigures figures_;
    float corners_ = 0;
};

}
