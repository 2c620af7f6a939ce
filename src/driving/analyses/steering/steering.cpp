#include "driving/analyses/steering/steering.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

constexpr std::uint32_t fewest_corrections = 3;

bool is_cornering(const telemetry::TelemetryData& frame) {
    if (frame.g_lat != 0) return std::fabs(frame.g_lat) > 0.3F;
    return std::fabs(frame.steer_angle) > 30;  // the game tells no forces
}

}

const char* Steering::Judged::fault() const {
    if (corrections < fewest_corrections || rate() < threshold) return nullptr;
    return rate() >= 1.25F * threshold ? "steering.corrections_high" : "steering.corrections_low";
}

float Steering::threshold(std::uint32_t changes_of_direction) const {
    constexpr float least = 1.3F, most = 3.13F;  // corrections a second
    const auto median = usual_.median();
    if (!median) return most;
    const float allowance = 0.25F * static_cast<float>(std::min(changes_of_direction, 5U));
    return std::min(std::max(4.35F * *median, least) + allowance, most);
}

void Steering::observe(const Tick& tick) {
    constexpr double shortest_s = 1;
    usual_.follow(tick);
    if (is_cornering(tick.frame)) {
        if (!corner_ || tick.now < corner_->since) {
            corner_ = Corner{.since = tick.now, .at = tick.technique.now()};
            at_speed_ = 0;
        }
        return follow(*corner_, tick);
    }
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
    if (std::fabs(bend) > clear_bend)
        corner.changes_of_direction += std::exchange(corner.bend, bend) * bend < 0;
}

void Steering::finish(const Corner& corner, const Tick& tick) {
    constexpr std::size_t most_untold = 8;
    const Judged judged{tick.now - corner.since, corner.corrections, threshold(corner.changes_of_direction),
                        corner.at.corner};
    ++corners_;
    corrections_ += judged.corrections;
    usual_.add(judged.rate(), tick);
    tick.technique.watched_for(coaching::LoopAction::one_steering_input, corner.at);
    if (const char* key = judged.fault())
        tick.technique.add_fault(
            key, {"steering_corrections", "count", static_cast<double>(judged.corrections)}, corner.at);
    if (tick.qualifying || !tick.allows(2, "level2_steering")) return;
    untold_.push_back(judged);
    if (untold_.size() <= most_untold) return;
    untold_.pop_front();
    if (++dropped_ == 1 || dropped_ % 50 == 0)
        log_info(
            "[L2-DIAG] steering_smoothness: coaching latch full, oldest corner dropped from coaching (total "
            "dropped={})",
            dropped_);
}

void Steering::judge(const Tick& tick, Lines& lines) {
    for (const Judged& judged : std::exchange(untold_, {})) {
        ++considered_;
        tell(judged, tick, lines);
    }
}

void Steering::tell(const Judged& judged, const Tick& tick, Lines& lines) const {
    if (!line_.is_due(tick.now))
        return log_info("[L2-DIAG] steering_smoothness: cooldown, corrections={}, remaining={:.0f}s",
                        judged.corrections, *line_.started + line_.seconds - tick.now);
    const char* key = judged.fault();
    if (!key)
        return log_info(
            "[L2-DIAG] steering_smoothness: below bar, corr={} rate={:.1f}/s (need >={:.1f}/s and {} "
            "corrections), dur={:.1f}s, baseline n={}",
            judged.corrections, judged.rate(), judged.threshold, fewest_corrections, judged.seconds,
            usual_.corners());
    lines.add({.key = key,
               .values = {{"count", std::to_string(judged.corrections)}},
               .expiry_s = 8,
               .category = "steering",
               .corner_number = judged.corner,
               .reason = tick.texts.translate("reason.steering.pick_line_and_commit"),
               .confidence = considered_ < 4 ? 0.5F : 1},
              [](Steering& self, const Heard& heard) { self.line_.start(heard.at); });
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
    untold_.clear();
    at_speed_ = corners_ = corrections_ = 0;
    line_.started.reset();
}

}
