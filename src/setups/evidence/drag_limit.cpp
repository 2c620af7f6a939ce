#include "setups/evidence/drag_limit.h"

namespace setups::evidence {

void DragLimit::see(const Moment& moment) {
    const auto& frame = moment.frame;
    const float earlier_m = std::exchange(distance_, frame.distance);
    follow_gear(frame);
    const bool flat_out = is_flat_out(frame);
    if (moment.in_pits() || (run_ && !follows_the_road(moment, earlier_m))) return run_.reset();
    if (flat_out) {
        if (!run_) run_ = Run{.from_m = frame.distance};
        run_->to_m = run_->before_the_line_m + frame.distance;
        run_->lifted_ticks = 0;
        follow_plateau(frame);
    } else if (run_ && (frame.brake >= 0.01F || ++run_->lifted_ticks >= ticks_in(0.6F))) {
        finish();
    }
}

void DragLimit::follow_gear(const telemetry::TelemetryData& frame) {
    ticks_in_gear_ = std::exchange(gear_, frame.gear) == frame.gear ? ticks_in_gear_ + 1 : 1;
    if (ticks_in_gear_ >= 3) top_gear_ = std::max(top_gear_, gear_);
}

bool DragLimit::is_flat_out(const telemetry::TelemetryData& frame) const {
    // On the limiter it is the gearing that holds the car back.
    const bool on_limiter = frame.max_rpms > 0 && frame.rpms >= 0.99F * frame.max_rpms;
    return frame.throttle >= 0.98F && frame.brake < 0.01F && frame.speed >= 120 && frame.gear >= top_gear_
           && std::fabs(frame.steer_angle) <= 5 && !on_limiter;
}

bool DragLimit::follows_the_road(const Moment& moment, float earlier_m) {
    constexpr float longest_step_m = 200;
    const float step = moment.frame.distance - earlier_m;
    if (!(step <= longest_step_m)) return false;
    if (step < 0) {
        run_->before_the_line_m += earlier_m;
        ++run_->drops_without_a_lap;
    }
    if (moment.new_lap) --run_->drops_without_a_lap;
    run_->unmatched_ticks = run_->drops_without_a_lap == 0 ? 0 : run_->unmatched_ticks + 1;
    return run_->unmatched_ticks <= ticks_in(0.3F);  // a game may renew one of them 0.2 s later
}

void DragLimit::follow_plateau(const telemetry::TelemetryData& frame) {
    Run& run = *run_;
    run.level_ticks = frame.g_lon > -0.1F && frame.g_lon < 0.03F ? run.level_ticks + 1 : 0;
    run.gaining_ticks = frame.g_lon >= 0.1F ? run.gaining_ticks + 1 : 0;
    if (run.level_ticks == 1) run.level_from_m = run.to_m;
    if (!run.plateau && run.level_ticks >= half_a_second) run.plateau = {run.level_from_m, frame.speed};
    if (run.gaining_ticks >= half_a_second) run.plateau.reset();
}

void DragLimit::finish() {
    const Run run = *std::exchange(run_, std::nullopt);
    if (run.drops_without_a_lap != 0 || !(run.to_m - run.from_m >= 200)) return;
    ++runs_;
    if (!run.plateau) return;
    const float left_m = run.to_m - run.plateau->from_m;
    wasted_sum_ += left_m;
    speed_sum_ += run.plateau->kmh;
    ++plateaus_;
    setup_log.info(
        "[SETUP] CVX-4001: terminal velocity at {:.0f} km/h, {:.0f}m of straight left after it (run {})",
        run.plateau->kmh, left_m, runs_);
}

}
