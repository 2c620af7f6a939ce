#include "driving/state_of_mind/handling.h"

#include "driving/laps/lap_result.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace driving {

void Movement::add(const Movement& more) {
    seconds += more.seconds;
    reversals += more.reversals;
    throttle += more.throttle;
    brake += more.brake;
}

void Movement::fade(float kept) {
    seconds *= kept;
    reversals *= kept;
    throttle *= kept;
    brake *= kept;
}

std::optional<float> Movement::calmness() const {
    struct Measure {
        float sum;
        float calm, hectic;  // a second
        float weight;
    };
    const std::array measures{Measure{reversals, 0.31F, 0.89F, 0.5F}, Measure{throttle, 0.23F, 0.57F, 0.3F},
                              Measure{brake, 0.12F, 0.26F, 0.2F}};
    float sum = 0, weights = 0;
    for (const Measure& measure : measures) {
        const float rate = measure.sum / seconds;
        if (!(rate >= measure.calm / 4)) continue;  // a game that does not tell it, or nothing to do
        const float calm = (measure.hectic - rate) / (measure.hectic - measure.calm);
        sum += measure.weight * std::clamp(calm, 0.0F, 1.0F);
        weights += measure.weight;
    }
    return weights > 0 ? std::optional(sum / weights) : std::nullopt;
}

void Handling::observe(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const double since = tick.now - std::exchange(faded_at_, tick.now).value_or(tick.now);
    lately_.fade(static_cast<float>(std::exp(-0.125 * std::max(since, 0.0))));
    if (!(frame.speed >= 50) || !std::isfinite(frame.throttle + frame.brake)) {
        before_.reset();
        wheel_ = {};
        return;
    }
    const bool reversed = wheel_.step(tick.now, frame.steer_angle);
    const auto before = std::exchange(before_, Moment{tick.now, frame.throttle, frame.brake});
    if (!before || tick.now <= before->at || tick.now - before->at > 1) return;
    const Movement movement{.seconds = static_cast<float>(tick.now - before->at),
                            .reversals = reversed ? 1.0F : 0.0F,
                            .throttle = std::fabs(frame.throttle - before->throttle),
                            .brake = std::fabs(frame.brake - before->brake)};
    lately_.add(movement);
    lap_.add(movement);
}

void Handling::lap_done(const LapResult& lap) {
    constexpr float least_s = 20, calm = 0.7F;
    constexpr double even = 1.015;  // who lost seconds somewhere has no rhythm, however quiet his hands were
    const Movement movement = std::exchange(lap_, {});
    last_lap_ = movement.calmness();
    const bool counts = movement.seconds >= least_s && lap.notes.is_valid;
    const double time = lap.driven.lap_time;
    const bool is_calm = counts && last_lap_.value_or(0) >= calm && time <= even * quickest_calm_s_;
    calm_laps_ = is_calm ? calm_laps_ + 1 : 0;
    quickest_calm_s_ = is_calm ? std::min(quickest_calm_s_, time) : std::numeric_limits<double>::infinity();
}

std::optional<float> Handling::calmness() const {
    return lately_.seconds >= 3 ? lately_.calmness() : std::nullopt;
}

}
