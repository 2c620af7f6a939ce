#include "driving/analyses/car/tyre_saving.h"

#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/readings/wheel_readings.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

constexpr float worn_out = 80;  // per cent

std::string whole(float value) { return fmt::format("{:.0f}", value); }
std::string tenths(float value) { return fmt::format("{:.1f}", value); }

CoachingMessage line(std::string key, Priority priority, double expiry_s, Trigger trigger,
                     NamedValues values) {
    return {.key = std::move(key),
            .values = std::move(values),
            .priority = priority,
            .expiry_s = expiry_s,
            .trigger = trigger};
}

}

void TyreSaving::add_lap(const telemetry::Wheels& wear) {
    wear_ = wear;
    const float now = mean_of_wheels(wear);
    if (!laps_.empty() && now < laps_.back().wear - 1) laps_.clear();  // another set
    if (laps_.size() == 3) laps_.pop_front();
    laps_.push_back({laps_.empty() ? 1 : laps_.back().number + 1, now});
}

std::optional<float> TyreSaving::wear_per_lap() const {
    const float worn = laps_.size() < 3 ? 0 : laps_.back().wear - laps_.front().wear;
    return worn > 0 ? std::optional(worn / 2) : std::nullopt;
}

std::optional<int> TyreSaving::laps_left() const {
    const auto rate = wear_per_lap();
    if (!rate) return std::nullopt;
    return static_cast<int>(std::clamp((worn_out - laps_.back().wear) / *rate, 0.0F, 1000.0F));
}

bool TyreSaving::last_to_the_end(const Tick& tick) const {
    const auto left = laps_left();
    return left && tick.laps_to_go && static_cast<float>(*left) >= *tick.laps_to_go;
}

// By their wear, and by how much of their life is behind them.
TyreSaving::Use TyreSaving::advice() const {
    constexpr int usual_life = 20;  // laps, until their wear has shown better
    const auto& [laps, wear] = laps_.back();
    const auto left = laps_left();
    const int life = left ? laps + *left : std::max(usual_life, laps);
    const int lived = 100 * laps / life;
    if (wear > worn_out || lived > 90) return Use::critical;
    if (wear > 60 || lived > 70) return Use::save;
    return wear >= 30 || lived >= 30 ? Use::normal : Use::push;
}

CoachingMessage TyreSaving::line_on(Use use, const Tick& tick) const {
    const float wear = laps_.back().wear;
    const auto left = laps_left();
    const auto rate = wear_per_lap();
    const NamedValue worn{"wear", whole(wear)}, n{"n", std::to_string(left.value_or(0))};
    const auto say = [&](const char* key, const NamedValues& values = {}) {
        return tick.texts.translate(fmt::format("tiresave.frag.{}", key), values);
    };
    const auto tell = [](const char* key, Priority priority, NamedValues values) {
        return line(key, priority, 6, Trigger::none, std::move(values));
    };
    if (use == Use::push)
        return tell("tiresave.push", Priority::low,
                    {worn, {"laps", left && !last_to_the_end(tick) ? say("laps_of_life", {n}) : ""}});
    if (use == Use::normal)
        return tell("tiresave.normal", Priority::low,
                    {worn,
                     {"deg", rate ? say("deg_rate", {{"r", tenths(*rate)}}) : ""},
                     {"loss", tenths(wear * 0.015F)}});
    if (use == Use::critical)
        return tell("tiresave.critical", Priority::high,
                    {worn,
                     {"rem", !left        ? say("pit_soon")
                             : *left == 0 ? say("pit_now")
                                          : say("laps_max", {n})}});

    constexpr std::array names{"wheel.fl", "wheel.fr", "wheel.rl", "wheel.rr"};
    const auto worst = std::ranges::max_element(wear_);
    const char* name = names[static_cast<std::size_t>(worst - wear_.begin())];
    return line("tiresave.save", Priority::medium, 6, Trigger::save_energy,
                {worn,
                 {"rem", left ? say("laps_remaining", {n}) : say("limited_life")},
                 {"worst", *worst > wear + 5
                               ? say("worst", {{"wheel", tick.texts.translate(name)}, {"pct", whole(*worst)}})
                               : ""}});
}

void TyreSaving::judge(const Tick& tick, Lines& lines) {
    const telemetry::Wheels* wear = tick.frame.tyre_wear.if_told();
    if (!wear) return;
    add_lap(*wear);
    if (tick.frame.speed <= 5 || tick.in_pits || laps_.back().wear < 1 || is_too_late_for_stop(tick)) return;
    const Use use = advice();
    if (use >= Use::save && last_to_the_end(tick)) return;
    if (use == Use::push && tick.wet) return;  // the tread is not what holds him back
    if (use == told_ || !use_line_.is_due(tick.now)) return judge_rate(tick, lines);
    lines.add(line_on(use, tick), [use](TyreSaving& self, const Heard& heard) {
        self.told_ = use;
        self.use_line_.start(heard.at);
    });
}

void TyreSaving::judge_rate(const Tick& tick, Lines& lines) {
    const auto rate = wear_per_lap();
    if (!rate || last_to_the_end(tick) || !rate_line_.is_due(tick.now)) return;
    const bool is_told = *rate >= 5 || (*rate >= 3 && told_ != Use::save);
    if (!is_told) return;
    rate_line_.start(tick.now);
    const NamedValue value{"rate", tenths(*rate)};
    lines.add(*rate >= 5
                  ? line("tiresave.deg_very_high", Priority::medium, 6, Trigger::none,
                         {value, {"laps", laps_left().value_or(0)}, {"save", Figure::rounded(0.3F, 1)}})
                  : line("tiresave.deg_high", Priority::low, 5, Trigger::none, {value}));
}

}
