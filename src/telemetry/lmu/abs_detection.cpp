/*
 * Infers from wheel slip whether ABS acts. step() lets look_up() find out whether the car has ABS,
 * gathers pedal and slip samples while it brakes at speed, and asks is_modulating() about each
 * wheel once the samples span at least 700 ms under a firm, steady pedal.
 */
#include "telemetry/lmu/abs_detection.h"

#include "telemetry/lmu/log_target.h"

#include <algorithm>
#include <array>

namespace telemetry::lmu {

using namespace std::chrono_literals;

void AbsDetection::look_up(const std::string& car, const ValuesOf& values_of, Instant now) {
    // Another car drops everything learned, the samples and both timers included.
    if (car != car_) *this = {};
    car_ = car;
    if (fitted_ != Fitted::unknown || !looks_up_.is_due(now)) return;
    const auto values = values_of(car);
    const auto setting = values ? value_of(*values, "VM_ANTILOCK_BRAKES") : std::nullopt;
    // Any other answer leaves the state unknown, so the garage is asked again when the timer is
    // next due.
    if (!setting || (setting->text != "Available" && setting->text != "N/A")) return;
    fitted_ = setting->text == "Available" ? Fitted::yes : Fitted::no;
    target.info("[LMU] ABS for {}: {}", car,
                fitted_ == Fitted::yes ? "fitted, detecting from wheel slip" : "none");
}

bool AbsDetection::is_modulating(std::size_t wheel) const {
    // Between the last two limits nothing changes, so jitter is not counted: -0.12, -0.08, -0.12
    // is one slide, but -0.12, -0.05, -0.12 is two.
    constexpr float locked = -0.6F, slips = -0.1F, grips = -0.06F;
    constexpr int enough = 3;
    int slides = 0;
    bool is_sliding = false;
    for (const Sample& sample : window_) {
        const float slip = sample.slip[wheel];
        // One locked sample rules the wheel out for the whole window.
        if (slip < locked) return false;
        if (!is_sliding && slip < slips) {
            is_sliding = true;
            ++slides;
        } else if (slip > grips) {
            is_sliding = false;
        }
    }
    return slides >= enough;
}

bool AbsDetection::step(const TelemetryData& frame, const ValuesOf& values_of, Instant now) {
    constexpr float pressed = 0.1F, slowest = 40, firm = 0.5F, steady = 0.1F;
    constexpr std::array wheels{"FL", "FR", "RL", "RR"};
    look_up(frame.car, values_of, now);
    if (fitted_ != Fitted::yes) return false;
    const Wheels* slip = frame.slip_ratio.if_told();
    if (!slip || frame.brake <= pressed || frame.speed < slowest) {
        window_.clear();
        return false;
    }
    // The new sample has age 0, so trimming never empties the window and front() stays valid.
    window_.push_back({now, frame.brake, *slip});
    while (now - window_.front().at > 850ms) window_.pop_front();
    if (now - window_.front().at < 700ms) return false;
    const auto [lightest, hardest] = std::ranges::minmax_element(window_, {}, &Sample::pedal);
    if (lightest->pedal < firm || hardest->pedal - lightest->pedal >= steady) return false;

    for (std::size_t wheel = 0; wheel < wheels.size(); ++wheel) {
        if (!is_modulating(wheel)) continue;
        if (tells_.is_due(now))
            target.info("[LMU] ABS modulating on {} (pedal {:.2f}, slip {:.2f})", wheels[wheel], frame.brake,
                        (*slip)[wheel]);
        return true;
    }
    return false;
}

}
