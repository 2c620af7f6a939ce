#include "telemetry/shared/driving_clock.h"

#include <algorithm>

namespace telemetry {
namespace {

constexpr double shortest_step = 0.001;
constexpr double longest_own_step = 0.5;  // a longer silence was a pause
constexpr double longest_lap_step = 10;   // more is a jump, not driving

bool has_restarted(double before, double now) {
    constexpr double day = 86'400, around_midnight = 300;
    return now < before && !(before > day - around_midnight && now < around_midnight);
}

}

double DrivingClock::passed(const TelemetryData& frame, const Moment& moment) {
    const double elapsed = Seconds(moment.now - before_->now).count();
    const double own = moment.is_live ? std::clamp(elapsed, shortest_step, longest_own_step) : 0;
    const double lap_time = frame.current_lap_time_ms / 1000.0, driven = lap_time - lap_time_;
    if (driven == 0) {
        if (lap_time > 0) ahead_ += own;
        return own;
    }
    const double ahead = std::exchange(ahead_, 0);
    if (driven > longest_lap_step) return own;
    // A lap time that has just started has missed a part of the step.
    if (driven > 0) return std::max(driven - ahead, lap_time_ > 0 ? shortest_step : own);
    // The time of the lap that has ended may come a frame late.
    const double to_the_line = frame.last_lap_time_ms / 1000.0 - lap_time_;
    const double longest = 2 * std::max(own, last_step_);
    const bool has_crossed = to_the_line >= 0 && lap_time >= 0 && to_the_line + lap_time <= longest;
    return has_crossed ? std::max(to_the_line + lap_time - ahead, shortest_step) : own;
}

double DrivingClock::timestamp(const TelemetryData& frame, const Moment& moment) {
    if (!before_ || has_restarted(before_->game_clock, moment.game_clock)) {
        seconds_ = moment.game_clock;
        ahead_ = 0;
    } else {
        last_step_ = passed(frame, moment);
        seconds_ += last_step_;
    }
    before_ = moment;
    lap_time_ = frame.current_lap_time_ms / 1000.0;
    return seconds_;
}

}
