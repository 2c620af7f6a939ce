#pragma once
#include "database/driving/brake_points.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

struct DrivingSnapshot;

// The one that the car is in, else the next one.
[[nodiscard]] const names::CornerDefinition* corner_here_or_next(
    const std::vector<names::CornerDefinition>& corners, float distance);

// Compares where the driver begins and ends to brake with the best lap, and with the apex.
struct BrakePoints {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

    // Of the last brake point; positive: later than on the best lap
    [[nodiscard]] std::optional<float> last_offset_m() const { return last_offset_m_; }

private:
    void judge_release(const Tick& tick, const database::BrakeReleaseRow& release, Lines& lines);
    std::optional<float> last_offset_m_;
    Cooldown release_line_{180};
};

}
