/*
 * Splits driving into corners and compares the rate of steering corrections in each with what is
 * usual for the driver. observe opens a corner, feeds it through follow on every cornering tick
 * and hands it to finish when the car runs straight again; finish updates the baseline and the
 * totals and may report a fault.
 */
#include "driving/analyses/steering/steering.h"

#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

bool is_cornering(const telemetry::TelemetryData& frame) {
    // Exactly 0 is taken as no reading, and then the steering angle decides.
    if (frame.g_lat != 0) return std::fabs(frame.g_lat) > 0.3F;
    return std::fabs(frame.steer_angle) > 30;  // the game tells no forces
}

}

// A median of 0.4 with two changes of direction gives 1.74 + 0.5 = 2.24. A median of 0.2 is raised
// to 1.3, and one of 2.4 is capped at 3.13 and then lifted to 3.6 by the last line.
float Steering::threshold(std::uint32_t changes_of_direction) const {
    constexpr float least = 1.3F, most = 3.13F;  // corrections a second
    const auto median = usual_.median();
    if (!median) return most;
    const float allowance = 0.25F * static_cast<float>(std::min(changes_of_direction, 5U));
    const float limit = std::min(std::max(4.35F * *median, least) + allowance, most);
    // Who taps a stick or keys is beyond the limit in every corner, and cannot help it. A hand on a wheel is
    // usually at less than half of it.
    return std::max(limit, 1.5F * *median);
}

void Steering::observe(const Tick& tick) {
    constexpr double shortest_s = 1;
    usual_.follow(tick);
    if (is_cornering(tick.frame)) {
        // A clock that has gone back would give a negative duration, so the corner starts anew.
        if (!corner_ || tick.now < corner_->since) {
            corner_ = Corner{.since = tick.now, .at = tick.technique.now()};
            at_speed_ = 0;
        }
        return follow(*corner_, tick);
    }
    // Emptied before the checks, so a corner that is too short or ends in the pits is dropped for
    // good.
    const auto corner = std::exchange(corner_, std::nullopt);
    if (corner && !tick.in_pits && tick.now - corner->since >= shortest_s) finish(*corner, tick);
}

void Steering::follow(Corner& corner, const Tick& tick) {
    constexpr float clear_bend = 0.002F;  // 1/m
    if (corner.wheel.step(tick.now, tick.frame.steer_angle)) {
        ++corner.corrections;
        at_speed_ += tick.frame.speed > 150;
    }
    // The car may begin to turn before the list's corner does.
    if (!corner.at.corner) corner.at = tick.technique.now();
    const auto& line = tick.references.trace;
    const float bend = line ? line->signed_curvature_at(tick.frame.distance).value_or(0) : 0;
    // The first clear bend multiplies with 0 and counts nothing; 0.01 followed by -0.008 counts
    // one. Weak bends leave the stored one alone, so a straight in between does not hide a change.
    if (std::fabs(bend) > clear_bend)
        corner.changes_of_direction += std::exchange(corner.bend, bend) * bend < 0;
}

void Steering::finish(const Corner& corner, const Tick& tick) {
    constexpr std::uint32_t fewest_corrections = 3;
    const auto rate = static_cast<float>(corner.corrections / (tick.now - corner.since));
    // Taken before the rate is added, so the corner is not measured by a median that it has
    // shifted itself.
    const float most = threshold(corner.changes_of_direction);
    ++corners_;
    corrections_ += corner.corrections;
    usual_.add(rate, tick);
    tick.technique.watched_for(coaching::LoopAction::one_steering_input, corner.at);
    // Two corrections in one second are a high rate but too few to blame.
    if (corner.corrections < fewest_corrections || rate < most) return;
    tick.technique.add_fault(coaching::LoopAction::one_steering_input,
                             rate >= 1.25F * most ? coaching::Severity::severe : coaching::Severity::mild,
                             {"steering_corrections", "count", static_cast<double>(corner.corrections)},
                             corner.at);
}

void Steering::publish(const Tick&, DrivingSnapshot& snapshot) const {
    snapshot.steering = SteeringFigures{.rate = usual_.last(),
                                        .median = usual_.median(),
                                        .threshold = threshold(corner_ ? corner_->changes_of_direction : 0),
                                        .corners = corners_,
                                        .corrections = corrections_};
    if (corners_ > 0)
        snapshot.figures.corrections_per_corner =
            static_cast<float>(corrections_) / static_cast<float>(corners_);
}

void Steering::new_session() {
    corner_.reset();
    at_speed_ = corners_ = corrections_ = 0;
}

}
