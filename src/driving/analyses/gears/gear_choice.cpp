/*
 * Follows the car frame by frame and reports three faults to the technique record: lugging in a
 * corner, a late upshift and running on the limiter. Each frame first teaches the car's gearbox,
 * and the judgements then use what that gearbox has learned. Lugging and the limiter are followed
 * as periods and judged when they end, while an upshift is judged on the frame that shows the
 * higher gear. The last frame is stored after all this, since teaching and judging compare against
 * the one before.
 */
#include "driving/analyses/gears/gear_choice.h"

#include "base/log.h"
#include "base/text.h"
#include "driving/analyses/gears/gear_learning.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"
#include "driving/tick/analyses.h"
#include "names/raceroom_cars.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::LoopAction;
using coaching::Severity;

namespace {

constexpr double longest_gap_s = 1;  // between two frames that belong together

std::string hundreds(double rpm) { return fmt::format("{:.0f}", std::round(rpm / 100) * 100); }

}

void GearChoice::watch(const Tick& tick, Analyses& all) {
    const telemetry::TelemetryData& frame = tick.frame;
    // Another car or game starts afresh, so no period or shift is measured across two cars. The
    // counts for the snapshot go on.
    if (!car_.gearbox || frame.car != car_.name || tick.game != car_.game)
        begin_car(tick, all.get<GearLearning>().gearbox(tick));
    // Until the game gives a usable figure, max_rpm stays 0, which low_rpm_threshold takes as not
    // reported, while the limiter keeps its fallback.
    if (frame.max_rpms > 0 && std::isfinite(frame.max_rpms)) car_.limiter_rpm = car_.max_rpm = frame.max_rpms;
    if (frames_++ % 1818 == 0) log_state(tick);
    teach(tick);

    if (!tick.qualifying) {
        tick.technique.watched_for(LoopAction::gear_lower);
        if (const auto over = follow(lugging_, lugs(tick), "low RPM", tick)) judge_lugging(*over, tick);
    }
    tick.technique.watched_for(LoopAction::upshift_sooner);
    // Compares with the last forward gear, not the last frame: a shift seen as 3, 0, 4 still
    // counts as one from third to fourth.
    if (const auto before = car_.in_gear; before && frame.gear == before->gear + 1)
        judge_upshift(*before, tick);
    if (const auto over = follow(on_limiter_, is_on_limiter(tick), "limiter", tick))
        judge_limiter(*over, tick);

    car_.before = Moment{tick.now, frame.gear, frame.rpms};
    if (frame.gear > 0) car_.in_gear = car_.before;
    car_.top_gear = std::max(car_.top_gear, frame.gear);
}

void GearChoice::begin_car(const Tick& tick, Gearbox& gearbox) {
    car_ = {.name = tick.frame.car,
            .game = tick.game,
            .gearbox = &gearbox,
            .limiter_rpm = car_max_rpm(tick.frame.car, 0)};
    lugging_ = on_limiter_ = std::nullopt;
}

void GearChoice::teach(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    // A first frame counts as a shift too, so the time in gear starts from 0. This is kept up in
    // the wet, where nothing is learned.
    if (!car_.before || car_.before->gear != frame.gear) car_.shifted_at = tick.now;
    circuit_.track = tick.track.key;
    circuit_.layout = frame.track_layout.value_or("");
    if (!car_.before || tick.wet) return;
    car_.gearbox->learn({frame.gear, frame.speed, frame.rpms, frame.throttle, frame.brake, frame.g_lon,
                         frame.g_lat, tick.now - car_.shifted_at, tick.now - car_.before->time},
                        circuit_);
}

// Gives a period back once, on the first tick where the condition fails, and nothing while it
// lasts. If it holds from 10.0 to 12.0 s and fails at 12.02, the judge sees 2.02 s. After more
// than a second without a sample the old period is dropped, as nobody knows what happened in
// between.
std::optional<GearChoice::Period> GearChoice::follow(std::optional<Period>& period, bool holds,
                                                     std::string_view name, const Tick& tick) {
    if (period && tick.now - period->last > longest_gap_s) {
        log_info("[GEAR] Discarding {} period: {:.1f}s since last sample, analyzer was not called", name,
                 tick.now - period->last);
        period.reset();
    }
    if (!holds) return std::exchange(period, std::nullopt);
    // The technique moment is taken at the start, so a lugging fault is placed where it began and
    // not where it ended.
    if (!period) period = {{tick.now, tick.frame.gear, tick.frame.rpms}, tick.now, tick.technique.now()};
    period->last = tick.now;
    period->rpm_sum += tick.frame.rpms;
    ++period->frames;
    return std::nullopt;
}

// Low revs alone are no fault: some corners are quickest that way. So it takes a higher gear than the best
// lap's, too.
bool GearChoice::lugs(const Tick& tick) const {
    const telemetry::TelemetryData& frame = tick.frame;
    const auto& best_lap = tick.references.gears;
    if (frame.gear < 2 || !(frame.throttle > 0.6F && frame.brake <= 0.05F && frame.rpms > 0)
        || !tick.in_corner || !best_lap)
        return false;
    // An empty threshold makes the comparison below false, so without a known floor nothing counts
    // as lugging.
    const auto apex = best_lap->apex_of(*tick.in_corner);
    return apex && apex->gear < frame.gear
           && frame.rpms < low_rpm_threshold(*car_.gearbox, car_.name, car_.max_rpm);
}

bool GearChoice::is_on_limiter(const Tick& tick) const {
    const telemetry::TelemetryData& frame = tick.frame;
    // In the top gear there is nothing to shift up to. While no top gear is known this is 0, and
    // then every gear above first is checked.
    const std::int32_t top = std::max(car_.top_gear, car_.gearbox->top_gear());
    return frame.gear > 1 && (frame.gear < top || top == 0) && frame.throttle > 0.3F
           && frame.rpms >= car_.limiter_rpm - 100;
}

void GearChoice::judge_lugging(const Period& period, const Tick& tick) {
    const double seconds = tick.now - period.first.time, rpm = period.rpm_sum / period.frames;
    if (seconds < 1) return;
    // A mean of 5400 rpm over 2 s is mild; 4800 rpm over the same time, or 5400 over 4 s, is
    // severe.
    const Severity severity = rpm < 5000 || seconds > 3 ? Severity::severe : Severity::mild;
    tick.technique.add_fault(LoopAction::gear_lower, severity, {"low_rpm", "rpm", rpm}, period.at);
    ++lugged_;
}

void GearChoice::judge_upshift(const Moment& before, const Tick& tick) {
    const auto optimal = car_.gearbox->optimal_upshift_rpm(before.gear, circuit_);
    if (!optimal || tick.now - before.time > longest_gap_s) return;
    // With an optimum of 7000, shifting at 7450 is mild and at 7900 severe; up to 7300 is let
    // pass.
    const float overshoot = before.rpm - *optimal;
    if (!(overshoot > 300) || !std::isfinite(overshoot)) return;
    const Severity severity = overshoot > 800 ? Severity::severe : Severity::mild;
    tick.technique.add_fault(LoopAction::upshift_sooner, severity, {"shift_overshoot", "rpm", overshoot});
    ++shifted_late_;
}

void GearChoice::judge_limiter(const Period& period, const Tick& tick) {
    const double seconds = tick.now - period.first.time;
    if (seconds < 0.3) return;
    tick.technique.add_fault(LoopAction::upshift_sooner, seconds > 1 ? Severity::severe : Severity::mild,
                             {"limiter", "s", seconds});
}

void GearChoice::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (lugged_ + shifted_late_ > 0) snapshot.figures.gears = {lugged_, shifted_late_};
}

void GearChoice::log_state(const Tick& tick) const {
    const auto floor = low_rpm_threshold(*car_.gearbox, car_.name, car_.max_rpm);
    const char* state = lugging_ ? "low_rpm" : on_limiter_ ? "limiter" : "normal";
    log_info(
        "[L2-DIAG] gear_selection: rpm={:.0f} gear={} thr={:.2f} state={} opt_min={} shift={:.0f} quali={} "
        "lo={} "
        "late={}",
        tick.frame.rpms, tick.frame.gear, tick.frame.throttle, state, floor ? hundreds(*floor) : "none",
        car_.limiter_rpm, tick.qualifying, lugged_, shifted_late_);
}

}
