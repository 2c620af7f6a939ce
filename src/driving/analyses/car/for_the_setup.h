#pragma once
#include "driving/setup_figures.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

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
