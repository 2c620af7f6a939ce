#pragma once
#include "database/driving/brake_points.h"
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

namespace driving {

// Compares where the driver begins and ends to brake with the best lap, and with the apex.
struct BrakePoints {
    void judge(const Tick& tick, Lines& lines);

private:
    void judge_release(const Tick& tick, const database::BrakeReleaseRow& release, Lines& lines);
    Cooldown release_line_{180};
};

}
