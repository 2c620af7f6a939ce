#include "driving/analyses/car/tyre_pressure.h"

#include "base/log.h"
#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/driving_snapshot.h"
#include "driving/readings/game_cars.h"
#include "driving/tick/race_moment.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;
using telemetry::Wheels;

namespace {

constexpr std::size_t wheels = 4;

std::string psi(float pressure) { return fmt::format("{:.1f}", pressure); }

// What it has lost, and the others have not: together they only cool down.
float leak(const Wheels& before, const Wheels& now, std::size_t wheel) {
    const auto is_known = [&](std::size_t i) { return before[i] > 0 && now[i] > 0; };
    float lost_by_others = 0, others = 0;
    for (std::size_t i = 0; i < wheels; ++i) {
        if (i == wheel || !is_known(i)) continue;
        lost_by_others += before[i] - now[i];
        ++others;
    }
    if (!is_known(wheel) || others == 0) return 0;
    return before[wheel] - now[wheel] - std::max(lost_by_others / others, 0.0F);
}

}

void TyrePressure::observe(const Tick& tick) {
    const bool wet = tick.frame.on_wet_compound() && !tick.frame.on_intermediates();
    const auto car_class = car_class_of(tick.frame, tick.game);
    const auto ideal =
        tick.ideal_pressures && !wet ? tick.ideal_pressures(tick.game, tick.frame.car) : std::nullopt;
    windows_ = hot_pressure_windows(tick.game, car_class, wet, ideal);
    if (std::exchange(wet_, wet) != wet) {
        if (windows_)
            log_info("[TIRE-PRESSURE] Compound changed to {}, new range: {:.1f}-{:.1f} PSI",
                     wet ? "Wet" : "Dry", windows_->front.low, windows_->front.high);
        history_ = {};
    }
    if (tick.in_pits) {  // other tyres, or other pressures
        if (history_.size() > 0) history_ = {};
        is_called_in_ = false;
        std::erase_if(told_, [](const auto& each) {
            return each.first.starts_with("puncture") || each.first.starts_with("loss");
        });
    }
    const Wheels* pressures = tick.frame.tyre_pressure.if_told();
    has_news_ = !tick.in_pits && pressures && history_.add(*pressures, tick.now);
}

void TyrePressure::judge(const Tick& tick, Lines& lines) {
    if (!has_news_) return;
    auto found = about_leak(tick);
    const bool wants_all = tick.allows(4, "level4_tire_pressure");
    if (found && !found->is_urgent && !wants_all) found.reset();
    if (!found && wants_all && tick.analysis_enabled) found = about_level(tick);
    if (found) tell(tick, std::move(*found), lines);
}

std::optional<TyrePressure::Found> TyrePressure::about_leak(const Tick& tick) const {
    constexpr float leaking = 1, fast = 2;  // psi in a lap
    for (std::size_t i = 0; i < wheels; ++i) {
        const float lost = leak(history_.ago(tick.pace.value_or(120)), history_.ago(0), i);
        const bool is_fast = lost >= fast, calls_in = is_fast && !is_last_lap(tick);
        if (lost > leaking)  // one step of a gauge that shows whole psi is none
            return Found{fmt::format("{}_{}", is_fast ? "puncture" : "loss", i),
                         {.key = calls_in ? "pressure.loss_high" : "pressure.loss_other",
                          .values = {{"pos", wheel_phrase(tick.texts, i)}},
                          .priority = is_fast ? Priority::high : Priority::medium,
                          .trigger = calls_in ? Trigger::pit_call : Trigger::none},
                         is_fast};
    }
    return std::nullopt;
}

std::optional<TyrePressure::Found> TyrePressure::about_level(const Tick& tick) const {
    constexpr float steady = 0.2F, slight = 0.3F, much = 1, uneven = 1;  // psi
    const std::size_t half = std::min<std::size_t>(history_.size() / 2, 5);
    if (half < 3) return std::nullopt;
    const Wheels before = history_.mean(half, half), now = history_.mean(half);
    for (std::size_t i = 0; i < wheels; ++i)
        if (std::fabs(now[i] - before[i]) > steady) return std::nullopt;  // still warming up

    Wheels outside{};
    for (std::size_t i = 0; i < wheels && windows_; ++i)
        if (now[i] > 0) outside[i] = std::max(windows_->of(i).low - now[i], now[i] - windows_->of(i).high);
    const auto worst = static_cast<std::size_t>(std::ranges::max_element(outside) - outside.begin());
    // In a race nobody gets out for a little air.
    if (outside[worst] >= (tick.race ? much : slight)) {
        const bool is_low = now[worst] < windows_->of(worst).low, is_much = outside[worst] >= much;
        return Found{
            fmt::format("{}_{}", is_low ? "too_low" : "too_high", worst),
            {.key = fmt::format("pressure.too_{}_{}", is_low ? "low" : "high", is_much ? "high" : "medium"),
             .values = {{"pos", wheel_phrase(tick.texts, worst)},
                        {"cur", psi(now[worst])},
                        {"target", psi(windows_->of(worst).middle())}},
             .priority = is_much ? Priority::high : Priority::medium}};
    }
    for (const std::size_t left : {0U, 2U}) {
        const float difference = std::fabs(now[left] - now[left + 1]);
        if (difference >= uneven && now[left] > 0 && now[left + 1] > 0 && !tick.race)
            return Found{left == 0 ? "imbalance_front" : "imbalance_rear",
                         {.key = left == 0 ? "pressure.front_imbalance" : "pressure.rear_imbalance",
                          .values = {{"diff", psi(difference)}}}};
    }
    return std::nullopt;
}

void TyrePressure::tell(const Tick& tick, Found found, Lines& lines) {
    const bool may_speak = found.is_urgent || line_.is_due(tick.now);
    if (!may_speak || !told(found.what).is_due(tick.now) || !offer_.start_if_due(tick.now)) return;
    CoachingMessage& line = found.line;
    line.expiry_s = 10;
    line.reason = tick.texts.translate("reason.pressure.reduces_grip");
    lines.add(std::move(line), [what = std::move(found.what), is_urgent = found.is_urgent](
                                   TyrePressure& self, const Heard& heard) {
        self.line_.start(heard.at);
        self.is_called_in_ |= is_urgent;
        self.told(what).start(heard.at);
    });
}

Cooldown& TyrePressure::told(const std::string& what) {
    constexpr double same_again = 900;  // s
    return told_.try_emplace(what, Cooldown{same_again}).first->second;
}

void TyrePressure::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    snapshot.figures.pressure_windows = windows_;
    if (is_called_in_ && tick.race) call_in(snapshot.fuel_stop, tick, "a puncture");
}

}
