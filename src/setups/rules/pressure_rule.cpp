#include "setups/rules/pressure_rule.h"

#include "base/row_for.h"
#include "driving/analyses/phrases.h"
#include "driving/readings/hot_pressures.h"

namespace setups::rules {
namespace {

constexpr std::array compound_words{"dry", "wet", "intermediate", "soft", "medium", "hard", "unknown"};
const char* compound_word(const Window& window) { return row_for(compound_words, window.compound_class); }

void discard(HotPressures& hot) { hot = {.tail = {}, .since_lap = hot.since_lap, .settled = hot.settled}; }

bool is_cooling_down(std::size_t wheel, std::optional<Instant> advised_at, Instant now) {
    constexpr int cooldown_s = 600;
    if (!advised_at) return false;
    const auto elapsed = saturated<int>(seconds_between(*advised_at, now));
    if (elapsed <= 2)
        setup_log.info("[SETUP] Blocking {} tire pressure recommendation - cooldown active ({}s remaining)",
                       wheel_labels[wheel], cooldown_s - elapsed);
    return elapsed < cooldown_s;
}

bool pressure_is_stable(std::size_t wheel, const LastFew<5>& history, bool advised_on_this_lap) {
    constexpr std::size_t least_passes = 3;
    constexpr float steady_psi = 0.3F;
    if (advised_on_this_lap) {
        setup_log.info("[SETUP] Waiting for laps after adjustment: 0 of 1 required");
        return false;
    }
    if (history.size() < least_passes) {
        setup_log.info("[SETUP] Pressure stabilization check: insufficient samples ({}/{})", history.size(),
                       least_passes);
        return false;
    }
    const float deviation = history.standard_deviation();
    setup_log.info(
        "[SETUP] Pressure stabilization for corner {}: std_dev={:.3f} PSI, threshold={:.1f}, stable={}",
        wheel, deviation, steady_psi, deviation < steady_psi);
    return deviation < steady_psi;
}

bool is_still_rising(const LastFew<5>& history) {
    constexpr float noticeable_psi = 0.02F;  // from one pass to the next; they are means of a minute
    return history.size() > 1
           && *(history.end() - 1) - *history.begin()
                  > noticeable_psi * static_cast<float>(history.size() - 1);
}

IssueList front_against_rear(const Window& window, const PerWheel<float>& target) {
    const float front = axle_mean(window.tire_pressures, front_axle),
                rear = axle_mean(window.tire_pressures, rear_axle);
    const float apart = std::fabs(front - rear - (target.front() - target.back()));
    if (!(apart > 0.8F)) return {};
    return {{.kind = Kind::pressure_imbalance_front_rear,
             .category = Category::tire_pressure,
             .severity = Severity::low,
             .confidence = 70,
             .affected_area = "Front/Rear",
             .description = window.describe("pressure_fr_diff", {{"diff", decimals(apart, 1)}}),
             .recommendation = window.advise("balance_front_rear_grip"),
             .evidence = {{"front_avg", front}, {"rear_avg", rear}}}};
}

}

std::optional<PerWheel<float>> hot_pressure_targets(const Car& car, CompoundClass compound) {
    const auto ideal = car.pressure_window ? std::optional(car.pressure_window->ideal_hot_psi) : std::nullopt;
    const auto windows =
        driving::hot_pressure_windows(car.game, car.car_class, is_rain_tyre(compound), ideal);
    if (!windows) return std::nullopt;
    const float front = windows->front.middle(), rear = windows->rear.middle();
    return PerWheel<float>{front, front, rear, rear};
}

IssueList PressureRule::judge(const Window& window, bool has_new_samples, Instant now) {
    const auto& hot = window.tire_pressures;
    for (Wheel& wheel : wheels_) mark_settled(wheel, window.laps.current);
    if (!can_be_judged(window)) {
        for (Wheel& wheel : wheels_) discard(wheel.session.hot);
        return {};
    }
    if (has_new_samples)
        for (std::size_t i = 0; i < 4; ++i) wheels_[i].history.add(hot[i]);
    if (!warm_up()) return {};
    const auto target = hot_pressure_targets(window.car, window.compound_class);
    if (!target) {
        setup_log.info(
            "[SETUP] CVX-5701: {} tire pressures not judged against a hot target (compound={}, hot [{:.1f} "
            "{:.1f} {:.1f} {:.1f}])",
            name_of(window.car.game), compound_word(window), hot[0], hot[1], hot[2], hot[3]);
        return {};
    }
    setup_log.info("[SETUP] Tire pressure analysis: compound={}, target={:.1f} PSI", compound_word(window),
                   target->front());
    IssueList issues;
    for (std::size_t i = 0; i < 4; ++i) {
        const float excess = hot[i] - (*target)[i];
        collect(window, i, excess, has_new_samples);
        const SetupDirection direction = excess > 0 ? Decrease : Increase;
        if (std::fabs(excess) <= 0.5F || !may_advise(i, direction, window.laps.current, now)) continue;
        issues.push_back(off_target(window, i, (*target)[i]));
        Wheel& wheel = wheels_[i];
        wheel.history = {};
        wheel.advised = direction;
        wheel.session.advised_at = now;
        wheel.session.advised_on_lap = window.laps.current;
    }
    issues += front_against_rear(window, *target);
    return issues;
}

bool PressureRule::can_be_judged(const Window& window) const {
    const auto& hot = window.tire_pressures;
    const float least = window.car.pressure_window ? window.car.pressure_window->min_cold_psi : 10;
    if (!std::ranges::all_of(hot, [&](float psi) { return psi > 0 && psi >= least && std::isfinite(psi); })) {
        setup_log.info(
            "[SETUP] CVX-5043: skipping tire pressure analysis - a wheel reads under {:.1f} psi ([{:.1f} "
            "{:.1f} {:.1f} {:.1f}]), streak and hot samples reset",
            least, hot[0], hot[1], hot[2], hot[3]);
        return false;
    }
    if (!window.tires_warm())
        setup_log.info(
            "[SETUP] Skipping tire pressure analysis - tires not warmed up yet (avg temp: {:.0f}°C, min "
            "required: {:.0f}°C, compound: {})",
            window.mean_tire_temp(), window.warm_from(), compound_word(window));
    return window.tires_warm();
}

// Fresh tyres are low until they are, and that says nothing of the setup.
bool PressureRule::warm_up() {
    constexpr std::size_t least_passes = 3;
    for (Wheel& wheel : wheels_)
        wheel.is_cold =
            wheel.is_cold && (wheel.history.size() < least_passes || is_still_rising(wheel.history));
    return std::ranges::none_of(wheels_, &Wheel::is_cold);
}

void PressureRule::mark_settled(Wheel& wheel, std::int32_t lap) const {
    auto& session = wheel.session;
    if (!session.hot.since_lap) return;
    const std::int64_t laps = std::int64_t{lap} - *session.hot.since_lap;
    const bool is_wet_again =
        session.track_has_dried && session.wetness_at_start && wetness_ >= session.wetness_at_start;
    if (laps >= 2 || (laps == 1 && is_wet_again)) session.settles_next = true;
}

void PressureRule::collect(const Window& window, std::size_t index, float excess, bool has_new_samples) {
    auto& session = wheels_[index].session;
    HotPressures& hot = session.hot;
    if (const float cold = window.cold_pressures[index]; cold > 10) {
        if (session.cold && std::fabs(cold - *session.cold) > 0.15F) {
            setup_log.info(
                "[SETUP] CVX-3958: {} cold pressure moved {:.1f} -> {:.1f}, discarding {} hot sample(s) "
                "measured on the old setup",
                wheel_labels[index], *session.cold, cold, hot.count);
            discard(hot);
        }
        session.cold = cold;
    }
    if (!has_new_samples) return;
    hot.streak = std::fabs(excess) > 0.1F ? hot.streak + 1 : 0;
    if (hot.count == 0) {
        hot.since_lap = window.laps.current;
        session.wetness_at_start = wetness_;
        hot.settled = session.track_has_dried = session.settles_next = false;
    }
    ++hot.count;
    hot.sum += static_cast<double>(window.tire_pressures[index]);
    hot.tail.add(window.tire_pressures[index]);
    if (std::exchange(session.settles_next, false)) hot.settled = true;
}

bool PressureRule::may_advise(std::size_t index, SetupDirection direction, std::int32_t lap,
                              Instant now) const {
    const Wheel& wheel = wheels_[index];
    if (is_cooling_down(index, wheel.session.advised_at, now) || wheel.session.hot.streak < 3
        || wheel.advised == opposite(direction) || (direction == Increase && is_still_rising(wheel.history)))
        return false;
    if (pressure_is_stable(index, wheel.history, wheel.session.advised_on_lap >= lap)) return true;
    setup_log.info("[SETUP] Blocking {} pressure recommendation - pressures not stabilized yet",
                   wheel_labels[index]);
    return false;
}

SetupIssue PressureRule::off_target(const Window& window, std::size_t index, float target) const {
    constexpr float step_psi = 0.5F;
    const float hot = window.tire_pressures[index], cold = window.cold_pressures[index],
                off = std::fabs(hot - target);
    const bool is_high = hot > target;
    const NamedValue corner{"corner", driving::wheel_phrase(window.texts, index)};
    SetupIssue issue{
        .kind = is_high ? Kind::pressure_too_high : Kind::pressure_too_low,
        .category = Category::tire_pressure,
        .severity = high_if(off > 1),
        .confidence = 85,
        .affected_area = std::string(wheel_labels[index]),
        .description = window.describe(is_high ? "pressure_above" : "pressure_below",
                                       {corner, {"psi", decimals(hot, 1)}, {"diff", decimals(off, 1)}}),
        .recommendation = window.advise(is_high ? "reduce_cold_pressure" : "increase_cold_pressure",
                                        {corner, {"step", decimals(step_psi, 1)}}),
        .action = SetupAction{TirePressureFL + index, is_high ? Decrease : Increase, step_psi},
        .evidence = {{"pressure", hot}, {"target", target}}};
    if (cold > 0) issue.evidence.push_back({"cold", cold});
    if (cold > 0 && air_temp) issue.evidence.push_back({"temp", *air_temp});
    return issue;
}

void PressureRule::lap_began(std::int32_t lap, std::optional<float> wetness) {
    wetness_ = wetness >= 0.0F && wetness <= 1.0F ? wetness : std::nullopt;
    if (!wetness_) return;
    for (Wheel& wheel : wheels_)
        if (wheel.session.hot.since_lap == lap - 1 && wheel.session.wetness_at_start > wetness_)
            wheel.session.track_has_dried = true;
}

void PressureRule::new_session() {
    for (Wheel& wheel : wheels_) wheel.session = {};
}

void PressureRule::new_tyres() {
    for (Wheel& wheel : wheels_) {
        wheel.history = {};
        wheel.is_cold = true;
        if (!wheel.session.cold) discard(wheel.session.hot);  // in the garage he may have changed it
    }
}

}
