#include "driving/reference/brake_pedal.h"

#include <algorithm>
#include <utility>

namespace driving {

void BrakePedal::step(const telemetry::TelemetryData& frame, double now) {
    constexpr float touched = 0.1F, free = 0.05F, in_earnest = 0.3F;
    pressed.reset();
    released.reset();
    if (!braking_ && frame.brake > touched) {
        pressed = database::BrakePointRow{frame.distance, frame.speed, frame.brake};
        braking_ = true;
        since_ = now;
        peak_ = 0;
    }
    if (!braking_) return;
    peak_ = std::max(peak_, frame.brake);
    if (frame.brake >= free) return;
    braking_ = false;
    if (peak_ >= in_earnest)
        released = database::BrakeReleaseRow{frame.distance, frame.speed, peak_, std::max(now - since_, 0.0)};
}

}
