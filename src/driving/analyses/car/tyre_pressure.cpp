#include "driving/analyses/car/tyre_pressure.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/driving_snapshot.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using telemetry::Wheels;

namespace {

constexpr std::size_t wheels = 4;

std::string psi(float pressure) { return fmt::format("{:.1f}", pressure); }

Wheels mean(auto from, auto to) {
    Wheels sum{};
    for (auto sample = from; sample != to; ++sample)
        for (std::size_t i = 0; i < wheels; ++i) sum[i] += (*sample)[i];
    for (float& pressure : sum) pressure /= static_cast<float>(to - from);
    return sum;
}

std::string place(const Tick& tick, std::size_t wheel) {
    constexpr std::array names{"wheel_cap.fl", "wheel_cap.fr", "wheel_cap.rl", "wheel_cap.rr"};
    return tick.texts.translate(names[wheel]);
}

// By how much more it has lost than the others, which only cool down.
float leak(const Wheels& highest, const Wheels& now, std::size_t wheel) {
    const auto lost = [&](std::size_t i) { return highest[i] - now[i]; };
    const float all = lost(0) + lost(1) + lost(2) + lost(3);
    return lost(wheel) - (all - lost(wheel)) / 3;
}

}

TyrePressure::Window TyrePressure::window_of(names::GameKind game, bool wet) {
    using enum names::GameKind;
    if (game == ACC) return wet ? Window{30.5F, 31.5F} : Window{26.5F, 27.5F};
    if (game == RaceRoom) return wet ? Window{29.5F, 31} : Window{26.5F, 28};
    if (game == IRacing) return wet ? Window{27, 29} : Window{24, 26};
    return wet ? Window{29, 31} : Window{26, 28};
}

void TyrePressure::follow_tyres(const Tick& tick) {
    constexpr std::size_t most = 10;
    const bool wet = tick.frame.on_wet_compound() && !tick.frame.has_wet_compound_word();
    if (std::exchange(wet_, wet) != wet) {
        const Window window = window_of(tick.game, wet);
        log_info("[TIRE-PRESSURE] Compound changed to {}, new range: {:.1f}-{:.1f} PSI", wet ? "wet" : "dry",
                 window.low, window.high);
        samples_.clear();
        highest_ = {};
    }
    const auto is_told = [](float pressure) { return pressure >= 1 && std::isfinite(pressure); };
    if (!std::ranges::all_of(tick.frame.tyre_pressure, is_told)) return;
    if (samples_.size() == most) samples_.pop_front();
    samples_.push_back(tick.frame.tyre_pressure);
}

void TyrePressure::judge(const Tick& tick, Lines& lines) {
    constexpr std::size_t least = 6;
    constexpr float steady = 0.2F, slight = 0.3F, much = 1, leaking = 1, fast = 3, uneven = 1;  // psi
    follow_tyres(tick);
    if (samples_.size() < least) return;
    const auto middle = samples_.begin() + static_cast<std::ptrdiff_t>(samples_.size() / 2);
    const Wheels before = mean(samples_.begin(), middle), now = mean(middle, samples_.end());

    for (std::size_t i = 0; i < wheels; ++i) {
        const float lost = leak(highest_, now, i);
        if (highest_[i] == 0 || lost < leaking) continue;
        return tell(tick,
                    {.key = lost >= fast ? "pressure.loss_high" : "pressure.loss_other",
                     .values = {{"pos", place(tick, i)}},
                     .priority = lost >= fast ? Priority::critical : Priority::high,
                     .trigger = fmt::format("loss_{}", i)},
                    lines);
    }
    for (std::size_t i = 0; i < wheels; ++i)
        if (std::fabs(now[i] - before[i]) > steady) return;  // still warming up
    for (std::size_t i = 0; i < wheels; ++i) highest_[i] = std::max(highest_[i], now[i]);

    const Window window = window_of(tick.game, wet_);
    const auto outside = [&](float pressure) {
        return std::max(window.low - pressure, pressure - window.high);
    };
    const auto worst = static_cast<std::size_t>(std::ranges::max_element(now, {}, outside) - now.begin());
    const bool is_low = now[worst] < window.low, is_much = outside(now[worst]) >= much;
    // In a race nobody gets out for a little air.
    if (outside(now[worst]) >= (tick.race ? much : slight))
        return tell(
            tick,
            {.key = fmt::format("pressure.too_{}_{}", is_low ? "low" : "high", is_much ? "high" : "medium"),
             .values = {{"pos", place(tick, worst)},
                        {"cur", psi(now[worst])},
                        {"target", psi((window.low + window.high) / 2)}},
             .priority = is_much ? Priority::high : Priority::medium,
             .trigger = fmt::format("{}_{}", is_low ? "too_low" : "too_high", worst)},
            lines);
    for (const std::size_t left : {0U, 2U})
        if (const float difference = std::fabs(now[left] - now[left + 1]); difference >= uneven && !tick.race)
            return tell(tick,
                        {.key = left == 0 ? "pressure.front_imbalance" : "pressure.rear_imbalance",
                         .values = {{"diff", psi(difference)}},
                         .trigger = left == 0 ? "imbalance_front" : "imbalance_rear"},
                        lines);
}

void TyrePressure::tell(const Tick& tick, CoachingMessage line, Lines& lines) {
    constexpr double same_again = 900;  // s
    Cooldown& told = told_.try_emplace(line.trigger, Cooldown{same_again}).first->second;
    if (!line_.is_due(tick.now) || !told.is_due(tick.now)) return;
    line_.start(tick.now);
    told.start(tick.now);
    line.expiry_s = 10;
    line.trigger = "tire_pressure_" + line.trigger;
    line.category = "level4_tire_pressure";
    line.reason = tick.texts.translate("reason.pressure.reduces_grip");
    lines.add(std::move(line));
}

void TyrePressure::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    snapshot.figures.pressure_window = window_of(tick.game, wet_);
}

}
