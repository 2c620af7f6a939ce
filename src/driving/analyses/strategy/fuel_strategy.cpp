#include "driving/analyses/strategy/fuel_strategy.h"

#include "coaching/trigger.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

constexpr float second_per_litre = 4;  // that a lap takes longer for each litre saved on it

CoachingMessage line(std::string key, Priority priority, Trigger trigger = Trigger::none,
                     NamedValues values = {}) {
    return {.key = std::move(key),
            .values = std::move(values),
            .priority = priority,
            .expiry_s = 8,
            .trigger = trigger,
            .category = "level6_fuel_strategy"};
}

NamedValue litres(std::string name, float amount) { return {std::move(name), fmt::format("{:.1f}", amount)}; }

}

struct FuelStrategy::Outlook {
    float laps;                // to go
    float reach;               // laps on this fuel
    float missing;             // l to the end, with a reserve
    float burn;                // l a lap
    bool energy_ends = false;  // before the race, whatever fuel is left

    [[nodiscard]] float to_save() const { return missing / laps; }  // l a lap
    // Nobody drives a lap on much less than it takes.
    [[nodiscard]] bool can_be_saved() const { return to_save() <= std::min(0.9F, burn / 4); }
    [[nodiscard]] bool stop_is_quicker(std::optional<float> pit_loss) const {
        return laps >= 4 && pit_loss && laps * second_per_litre * to_save() > 1.2F * *pit_loss;
    }
};

FuelStrategy::Grade FuelStrategy::grade(const Tick& tick, const Outlook& outlook) {
    const float own = tick.frame.fuel_estimated_laps;
    if ((own > 0 ? own : outlook.reach) >= outlook.laps + 0.5F || outlook.missing <= 0.5F)
        return Grade::comfortable;
    const bool stops_anyway = owes_stop(tick.frame.session);
    if ((outlook.to_save() > 0.6F || !outlook.can_be_saved()) && stops_anyway) return Grade::comfortable;
    return !outlook.can_be_saved()    ? Grade::impossible
           : outlook.to_save() > 0.6F ? Grade::critical
           : outlook.to_save() > 0.3F ? Grade::marginal
                                      : Grade::comfortable;
}

// A while after the green flag, which lets no other line of the race engineer through at first.
void FuelStrategy::after_safety_car(const Tick& tick, const Outlook& outlook, Lines& lines) {
    constexpr double news_for_s = 90;
    if (std::exchange(safety_car_, is_behind_safety_car(tick)) && !safety_car_) {
        green_at_ = tick.now;
        green_line_.start(tick.now);
    }
    const bool is_news = green_at_ && !safety_car_ && !Cooldown{news_for_s, green_at_}.is_due(tick.now);
    if (!is_news || !green_line_.start_if_due(tick.now)) return;
    if (outlook.missing < -1 && !outlook.energy_ends)
        lines.add(line("fuel.post_sc_push", Priority::medium, Trigger::fuel_post_sc));
    else if (outlook.missing > 0.5F && outlook.can_be_saved())
        lines.add(line("fuel.post_sc_save", Priority::high, Trigger::fuel_post_sc,
                       {litres("save", outlook.to_save())}));
}

void FuelStrategy::judge(const Tick& tick, Lines& lines) {
    if (std::exchange(is_refused_, false))
        tick.radio_calls.add(strategy_call(tick.texts.translate("radio.strat.fuel_cannot_finish")));
    const float laps = tick.laps_to_go.value_or(0);
    const float *fuel = tick.frame.fuel.if_told(), *tank = tick.frame.fuel_capacity.if_told();
    const auto reach = fuel_laps(tick), needed = fuel_to_the_end(tick);
    if (!fuel || !reach || !needed || laps < 2) return;
    // No tank would hold it: the stop is no news to the driver.
    if (tank && *needed > *tank) return;
    const Outlook outlook{laps, *reach, *needed - *fuel, *tick.fuel_per_lap,
                          reach_with(reach, tick.frame.session)->ends_by_energy(laps)};
    after_safety_car(tick, outlook, lines);

    const Grade now = grade(tick, outlook);
    if (now == Grade::comfortable) return;
    // "Save 0.5 liters a lap" is for the whole lap, whether that is easy or not.
    const bool is_told = told_ == Grade::marginal && told_lap_ == tick.frame.lap_number;
    if (is_told && now != Grade::impossible) return;
    Cooldown& pause = now == Grade::marginal ? marginal_line_ : urgent_line_;
    const bool is_new = now != told_, has_rested = pause.is_due(tick.now);
    const bool is_due = now == Grade::marginal
                            ? is_new || has_rested
                            : has_rested && (is_new || std::abs(tick.frame.lap_number - told_lap_) >= 3);
    if (!is_due || (now == Grade::impossible && !tick.radio_calls.fuel_alarm.start_if_due(tick.now))) return;
    pause.start(tick.now);
    told_ = now;
    told_lap_ = tick.frame.lap_number;

    const NamedValue save = litres("save", outlook.to_save());
    // The one that the overlay names
    const NamedValue lap{"lap", std::to_string(fuel_stop_plan(tick).stop_lap)};
    if (now == Grade::marginal)
        return lines.add(line("fuel.marginal", Priority::medium, Trigger::save_energy, {save}));
    if (now == Grade::critical) {
        const float loss = second_per_litre * outlook.to_save();  // s a lap
        const bool stop_is_quicker = outlook.stop_is_quicker(tick.references.pit_loss);
        return lines.add(
            stop_is_quicker
                ? line("fuel.critical_splash_lap", Priority::high, Trigger::none, {lap})
                : line("fuel.critical_save", Priority::high, Trigger::none, {save, litres("loss", loss)}));
    }
    lines.add(laps > 3 ? line("fuel.impossible_splash", Priority::critical, Trigger::none, {lap})
                       : line("fuel.impossible_now", Priority::critical));
    is_refused_ = true;  // until the queue takes it
}

void FuelStrategy::accepted(const CoachingMessage& line, double) {
    is_refused_ = false;
    if (line.trigger == Trigger::fuel_post_sc) green_at_.reset();
}

void FuelStrategy::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    constexpr std::array<std::string_view, 4> words{"comfortable", "marginal", "critical", "impossible"};
    const float* fuel = tick.frame.fuel.if_told();
    const auto reach = fuel_laps(tick), needed = fuel_to_the_end(tick);
    if (!tick.race || !fuel || !reach || !needed || !(tick.laps_to_go > 0.0F)) return;
    const float laps = *tick.laps_to_go;
    const Outlook outlook{laps, *reach, std::max(*needed - *fuel, 0.0F), *tick.fuel_per_lap,
                          reach_with(reach, tick.frame.session)->ends_by_energy(laps)};
    const Grade now = outlook.energy_ends ? Grade::impossible : grade(tick, outlook);
    snapshot.fuel = {
        .feasibility = words[static_cast<std::size_t>(now)],
        .litres_short = outlook.missing,
        .save_per_lap = outlook.to_save(),
        .splash = outlook.laps > 3
                  && (now == Grade::impossible || outlook.stop_is_quicker(tick.references.pit_loss)),
        .is_known = true};
}

}
