/*
 * Tells blows that hurt the car from those that did not. `step` knows a new impact by a changed
 * time or strength, opens a contact with the damage from before it, and judges it once a second
 * has passed. Only a confirmed one reaches `last_contact`, while `has_just_hit` answers for every
 * new impact at once.
 */
#include "driving/readings/impacts.h"

#include "base/log.h"

#include <algorithm>

namespace driving {
namespace {

constexpr double window_s = 1;

bool is_within(double seconds, double since, double now) { return now >= since && now - since < seconds; }

}

void Impacts::step(const telemetry::TelemetryData& frame, double now) {
    // Some games give an impact a time, others only its strength.
    const std::pair told{frame.last_impact_time, frame.last_impact_magnitude};
    // The first frame only sets the mark, as its impact may be an old one.
    const bool is_new = seen_ && *seen_ != told && frame.last_impact_magnitude > 0;
    seen_ = told;
    std::erase_if(damage_, [&](const auto& entry) { return !is_within(window_s, entry.first, now); });
    // Has to come before this frame's damage is stored, so that the base is the oldest total of
    // the last second.
    if (is_new) begin(frame, now);
    damage_.emplace_back(now, frame.damage_total);
    if (open_ && !is_within(window_s, open_->at, now)) judge_harm(frame);
}

void Impacts::begin(const telemetry::TelemetryData& frame, double now) {
    last_ = now;
    // A further blow within the second keeps the first time and base and can only raise the
    // magnitude.
    if (!open_) open_ = Contact{now, damage_.empty() ? frame.damage_total : damage_.front().second};
    open_->magnitude = std::max(open_->magnitude, frame.last_impact_magnitude);
}

void Impacts::judge_harm(const telemetry::TelemetryData& frame) {
    constexpr float least = 0.02F;
    const float before = open_->damage;
    // Here the field turns from the base into the rise: 0.10 before and 0.15 now leave 0.05, above
    // the 0.02 needed.
    open_->damage = frame.damage_total - before;
    const bool is_hurt = open_->damage >= least;
    if (is_hurt)
        log_info(
            "[POST_INCIDENT] Contact confirmed: damage rise {:.3f} (magnitude={:.1f}, "
            "damage_total={:.3f}, floor={:.3f})",
            open_->damage, open_->magnitude, frame.damage_total, before);
    else
        log_info(
            "[POST_INCIDENT] Ignoring phantom impact: no damage rise within {:.1f}s window "
            "(magnitude={:.1f}, damage_total={:.3f}, window_floor={:.3f})",
            window_s, open_->magnitude, frame.damage_total, before);
    if (is_hurt) contact_ = open_;
    open_.reset();
}

bool Impacts::has_just_hit(double now) const { return last_ && is_within(3, *last_, now); }

// The 10 s run from the blow, not from its judgement a second later.
std::optional<Contact> Impacts::last_contact(double now) const {
    return contact_ && is_within(10, contact_->at, now) ? contact_ : std::nullopt;
}

}
