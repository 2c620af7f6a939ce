#include "driving/state_of_mind/blows.h"

#include "driving/readings/damage.h"

#include <cmath>

namespace driving {

std::optional<Blow> Blows::step(const Tick& tick) {
    constexpr double moment_s = 0.4;
    const telemetry::TelemetryData& frame = tick.frame;
    const bool goes_on = before_ && !tick.in_pits;
    const auto blow = goes_on ? find(tick) : std::nullopt;
    if (!goes_on || blow || std::fabs(tick.now - before_->at) >= moment_s)
        before_ = {tick.now, frame.speed, std::fmax(damage_score(frame), goes_on ? before_->damage : 0),
                   frame.last_impact_time};
    return blow;
}

std::optional<Blow> Blows::find(const Tick& tick) const {
    constexpr float impact = 5, major = 10;
    const telemetry::TelemetryData& frame = tick.frame;
    const bool is_reported = frame.last_impact_time != 0;
    if (is_reported && !(frame.last_impact_time > before_->impact_time + 0.1)) return std::nullopt;
    const float size = is_reported ? frame.last_impact_magnitude : damage_score(frame) - before_->damage;
    if (!(size >= impact) || !std::isfinite(size)) return std::nullopt;

    Blow blow{.force = size >= major ? Blow::Force::major : Blow::Force::impact,
              .speed_drop = before_->speed - frame.speed};
    if (!is_reported) return blow;
    blow.magnitude = size;
    // Games also report a floor that scrapes, which does not slow the car.
    const double seconds = tick.now - before_->at;
    if (seconds > 0 && seconds <= 1 && seconds * 100 > blow.speed_drop && std::fabs(frame.g_lon) <= 2)
        blow.force = Blow::Force::phantom;
    return blow;
}

}
