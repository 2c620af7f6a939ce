/*
 * Turns the sensor's signs into kerb contacts, measures how hard each one jolts the car and keeps
 * the figures of the stint. watch runs the tick: it feeds the habits, opens, extends or ends a
 * contact, and lets the sensor settle only while none is open. A finished contact goes into the
 * figures and, if hard enough, becomes a technique fault. A gap in the ticks drops the open
 * contact and the resting values, since neither can be carried across it.
 */
#include "driving/analyses/kerbs/kerbs.h"

#include "base/log.h"
#include "driving/driving_snapshot.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::LoopAction;

namespace {

float vertical_of(const Tick& tick) { return tick.frame.local_acceleration[1]; }

}

// Acts only on the tick that enters an out lap, so a long out lap still begins one stint.
void Kerbs::observe(const Tick& tick) {
    const bool is_out_lap = tick.phase == telemetry::LapPhase::OutLap;
    if (std::exchange(is_on_out_lap_, is_out_lap) || !is_out_lap) return;
    habits_.new_stint();
    figures_ = {.stint = figures_.stint + 1};
}

void Kerbs::watch(const Tick& tick) {
    constexpr float slowest = 60;  // km/h; below it a kerb does no harm
    // Tick 104 after 101 is a gap. The contact is dropped without being counted, as its end was
    // not seen.
    if (seen_ && tick.number - seen_->tick > 1) {
        habits_.lose_sight();
        contact_.reset();
        seen_.reset();
        sensor_ = {};
    }
    if (tick.frame.kerb_vibration > 0 && !std::exchange(has_felt_vibration_, true))
        log_info("[CURB] Kerb vibration data detected! Game supports direct curb detection (value={:.3f})",
                 tick.frame.kerb_vibration);
    // The habits hear of kerbs at any speed; only the contacts need a car that is fast enough.
    habits_.step(tick, sensor_.feel(tick.frame).has_value());
    if (tick.frame.speed < slowest)
        contact_.reset();
    else
        follow_contact(tick);
    // While a contact is open, the resting values stand still, even in its short pauses. Below the
    // slowest speed none is open, so they follow the car there. A clock that went back counts as
    // no time.
    if (!contact_) sensor_.settle(tick.frame, seen_ ? std::max(tick.now - seen_->at, 0.0) : 0);
    // Set last, because touch needs the vertical acceleration of the tick before.
    seen_ = {tick.number, tick.now, vertical_of(tick)};
}

void Kerbs::follow_contact(const Tick& tick) {
    constexpr int longest_s = 3;       // then the car rests otherwise, in a banking or under its wings
    constexpr double clear_s = 0.085;  // three frames, however they jitter
    tick.technique.watched_for(tick.wet ? LoopAction::kerb_off_wet : LoopAction::kerb_softer);
    // The contact is judged as usual, then the emptied sensor can feel vibration only. If there is
    // some, a new contact opens in this same tick; if not, watch fills the resting values from
    // this frame.
    if (contact_ && tick.now - contact_->since >= longest_s) {
        log_info(
            "[CURB] Contact open {:.1f}s, past the {}s limit. Closing it and re-seeding the baselines from "
            "this "
            "frame.",
            tick.now - contact_->since, longest_s);
        finish_contact(tick);
        sensor_ = {};
    }
    if (const auto sign = sensor_.feel(tick.frame))
        touch(*sign, tick);
    else if (contact_ && tick.now - contact_->last >= clear_s)
        finish_contact(tick);
}

void Kerbs::touch(KerbSensor::Sign sign, const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    if (!contact_) {
        // This frame may already hold the jolt, so the value before it is the one to measure from.
        contact_ = {tick.now, tick.now, seen_ ? seen_->vertical : vertical_of(tick)};
        const int corner = tick.technique.now().corner.value_or(0);
        if (sign == KerbSensor::Sign::vibration)
            log_info("[CURB] New curb contact detected! vibration={:.3f}, corner={}", frame.kerb_vibration,
                     corner);
        else
            log_info("[CURB] New curb contact detected ({})! corner={}",
                     sign == KerbSensor::Sign::warp ? "warp" : "ride-height", corner);
    }
    contact_->last = tick.now;
    contact_->vibration = std::fmax(contact_->vibration, frame.kerb_vibration);
    contact_->wheel = sensor_.wheel_on_kerb(frame);
    // Speed and place are kept for the hardest jolt, not for the first touch. A jolt that is not
    // finite is skipped and leaves the earlier one standing.
    const float jolt = std::fabs(vertical_of(tick) - contact_->resting);
    if (!std::isfinite(jolt) || jolt <= contact_->jolt) return;
    contact_->jolt = jolt;
    contact_->speed = frame.speed;
    contact_->at = tick.technique.now();
}

// A contact must be open. On a dry road only a jolt at full scale or above is a strike; on a wet
// one half of that is enough.
void Kerbs::finish_contact(const Tick& tick) {
    const Contact contact = *std::exchange(contact_, std::nullopt);
    const float severity = std::min(contact.jolt / KerbFigures::full_scale_ms2, 1.0F);
    if (severity >= (tick.wet ? 0.5F : 1)) judge_strike(contact, tick);
    if (severity > 0) {
        // A running mean without stored samples: 0.4 after two samples and a new 0.7 give 0.4 +
        // 0.3 / 3 = 0.5. Contacts without a jolt are counted, but do not pull the mean down.
        figures_.mean_severity +=
            (severity - figures_.mean_severity) / static_cast<float>(++figures_.samples);
        figures_.peak_severity = std::max(figures_.peak_severity, severity);
    }
    if (++figures_.contacts % 3 == 0)
        log_info(
            "[CURB] Kerb exit: severity={:.2f} (vibration={:.3f}, vertical jolt={:.2f} m/s^2), events={} "
            "severity "
            "samples={}",
            severity, contact.vibration, contact.jolt, figures_.contacts, figures_.samples);
}

// A strike away from the corners stays in the figures, but is no fault.
void Kerbs::judge_strike(const Contact& contact, const Tick& tick) {
    if (contact.at.corner)
        tick.technique.add_fault(tick.wet ? LoopAction::kerb_off_wet : LoopAction::kerb_softer, {},
                                 {"curb_jolt", "m/s^2", contact.jolt}, contact.at);
}

void Kerbs::publish(const Tick&, DrivingSnapshot& snapshot) const { snapshot.kerbs = figures_; }

// All state goes except the stint number, which counts on so that the new figures do not share a
// number with the old.
void Kerbs::new_session() {
    const std::uint32_t stint = figures_.stint;
    *this = {};
    figures_.stint = stint + 1;
}

}
