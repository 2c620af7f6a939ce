#include "driving/analyses/car/tyre_saving.h"

#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/readings/wheel_readings.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

constexpr float wears_fast = 3;  // per cent a lap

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

// It costs time on every lap.
bool saving_spares_stop(const TyreWear& tyres, std::optional<float> laps_to_go) {
    constexpr float longer_life = 1.25F;
    const auto left = tyres.laps_left();
    if (!left || !laps_to_go) return true;  // nobody knows
    const auto stops = [&](float life) {
        const float after_stop = *laps_to_go - life * static_cast<float>(*left);
        return std::ceil(after_stop * *tyres.per_lap() / (life * worn_out_tyre));
    };
    return stops(longer_life) < stops(1);
}

}

// By their wear, and by how much of their life is behind them.
TyreSaving::Use TyreSaving::advice(std::optional<float> laps_to_go) const {
    constexpr int usual_life = 20;  // laps, until their wear has shown better
    const float wear = mean_of_wheels(tyres_.wear());
    const int laps = tyres_.laps();
    const auto left = tyres_.laps_left();
    const int life = left ? laps + *left : std::max(usual_life, laps);
    const int lived = 100 * laps / life;
    if (wear > worn_out_tyre || lived > 90) return Use::critical;
    if (wear > 60 || lived > 70) return Use::save;
    const bool may_push = tyres_.per_lap().value_or(0) < wears_fast || tyres_.last(laps_to_go);
    return wear >= 30 || lived >= 30 || !may_push ? Use::normal : Use::push;
}

CoachingMessage TyreSaving::line_on(Use use, const Tick& tick) const {
    const telemetry::Wheels& wheels = tyres_.wear();
    const float wear = mean_of_wheels(wheels);
    const auto left = tyres_.laps_left();
    const auto rate = tyres_.per_lap();
    const NamedValue worn{"wear", whole(wear)}, n{"n", std::to_string(left.value_or(0))};
    const auto say = [&](const char* key, const NamedValues& values = {}) {
        return tick.texts.translate(fmt::format("tiresave.frag.{}", key), values);
    };
    const auto tell = [](const char* key, Priority priority, NamedValues values) {
        return line(key, priority, 6, Trigger::none, std::move(values));
    };
    if (use == Use::push)
        return tell("tiresave.push", Priority::low,
                    {worn, {"laps", left && !tyres_.last(tick.laps_to_go) ? say("laps_of_life", {n}) : ""}});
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
    const auto worst = std::ranges::max_element(wheels);
    const char* name = names[static_cast<std::size_t>(worst - wheels.begin())];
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
    tyres_.add_lap(tick.frame.lap_number, *wear);
    if (tick.frame.speed <= 5 || tick.in_pits || mean_of_wheels(*wear) < 1 || is_too_late_for_stop(tick))
        return;
    const Use use = advice(tick.laps_to_go);
    if (use >= Use::save && tyres_.last(tick.laps_to_go)) return;
    // In the wet, behind a safety car, on a fuel target, or with a penalty to serve, the tread is not what
    // holds him back.
    if (use == Use::push
        && (tick.wet || tick.saves_fuel || tick.asked_to_save || is_behind_safety_car(tick)
            || tick.frame.owes_penalty() || !tyres_.per_lap()))
        return;
    if (use == told_ || !use_line_.is_due(tick.now)) return judge_rate(tick, lines);
    lines.add(line_on(use, tick), [use](TyreSaving& self, const Heard& heard) {
        self.told_ = use;
        self.use_line_.start(heard.at);
    });
}

void TyreSaving::judge_rate(const Tick& tick, Lines& lines) {
    const auto rate = tyres_.per_lap();
    if (!rate || tyres_.last(tick.laps_to_go) || !rate_line_.is_due(tick.now)
        || !saving_spares_stop(tyres_, tick.laps_to_go))
        return;
    const bool is_told = *rate >= 5 || (*rate >= wears_fast && told_ != Use::save);
    if (!is_told) return;
    rate_line_.start(tick.now);
    const NamedValue value{"rate", tenths(*rate)}, laps{"laps", tyres_.laps_left().value_or(0)};
    lines.add(*rate >= 5 ? line("tiresave.deg_very_high", Priority::medium, 6, Trigger::none,
                                {value, laps, {"save", Figure::rounded(0.3F, 1)}})
                         : line("tiresave.deg_high", Priority::low, 5, Trigger::none, {value}));
}

}
