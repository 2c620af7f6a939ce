#include "driving/analyses/strategy/fuel_level.h"

#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/radio/radio.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/analyses/strategy/weather_strategy.h"
#include "driving/coaching_state.h"
#include "driving/laps/lap_result.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::Priority;
using coaching::Trigger;

namespace {

// What a lap takes: litres, or per cent of the energy
NamedValue rate(const Tick& tick, const Reach& reach) {
    const float amount = reach.by_energy ? tick.frame.session.ve_fraction.value_or(0) / reach.laps * 100
                                         : tick.fuel_per_lap.value_or(0);
    return {"rate", fmt::format("{:.1f}", amount)};
}

// Just below three, it is three.
coaching::CoachingMessage low_line(const Reach& reach) {
    const auto laps = static_cast<int>(reach.laps + 0.1F);
    const bool one = laps == 1;
    return {.key = reach.by_energy ? (one ? "fuel.energy_low_one" : "fuel.energy_low")
                                   : (one ? "fuel.low_one" : "fuel.low"),
            .values = {{"laps", laps}},
            .priority = Priority::high,
            .expiry_s = 8};
}

// The race engineer speaks of the stop, and need not be echoed; he calls the driver in on the radio, where
// that is on. On the lap out of the pits he says nothing yet.
bool pit_wall_plans(const Tick& tick) {
    return tick.race && tick.analysis_enabled && tick.allows(6, "level6_pit_strategy");
}

// He begins the race with so little fuel that he has to stop once more than with a full tank, or before the
// stop that he owes. Who starts light for a stop that he makes anyway has meant to.
bool starts_short_of_fuel(const Tick& tick) {
    // What is missing beyond that cannot be saved. Before the first lap the race's length is a guess, too.
    const float share_to_get_home = tick.end_is_guessed ? 0.5F : 0.75F;
    const float *fuel = tick.frame.fuel.if_told(), *tank = tick.frame.fuel_capacity.if_told();
    const auto to_go = laps_to_drive(tick);
    if (!tick.race || !to_go || !fuel || !(*fuel > 0) || !tank) return false;
    const float laps = tick.coaching_state.fuel.get()->laps_with(*fuel, tick.frame.fuel_estimated_laps);
    // Held against the whole race: of the laps that are left, the same gap is a larger share with each one.
    const float missing = *to_go - laps, all = tick.laps_driven + *to_go;
    if (!(laps > 0) || missing <= (1 - share_to_get_home) * all) return false;
    const float stint = std::max(laps * *tank / *fuel, laps);
    const auto stops_after = [&](float first_stint) {
        return std::max(std::ceil((*to_go - first_stint) / stint), 0.0F);
    };
    const bool owes = owes_stop(tick.frame.session);
    const auto window = stop_window_to_come(tick);
    const bool ends_before_window =
        owes && window && tick.laps_driven + laps < static_cast<float>(window->first_lap);
    return ends_before_window || stops_after(laps) > std::max(stops_after(stint), owes ? 1.0F : 0.0F);
}

}

bool FuelLevel::matters(const Tick& tick) {
    const auto race_laps = tick.frame.session.total_race_laps;
    if (tick.race && race_laps > 0 && tick.frame.lap_number > *race_laps)
        return false;  // the flag has fallen
    return !tick.qualifying && !tick.frame.session.is_practice() && !tick.in_pits
           && (tick.frame.fuel.is_told() || tick.frame.share_of_tank);
}

void FuelLevel::judge(const Tick& tick, Lines& lines) {
    if (!tick.frame.fuel.is_told()) return judge_without_litres(tick, lines);
    judge_start(tick, lines);
    const auto reach = reach_with(fuel_laps(tick), tick);
    if (!reach || reach->laps >= 3) return told_below_.reset();
    if (is_last_lap(tick)) return judge_last_lap(tick, *reach, lines);
    told_tight_ = false;
    if (reach->is_enough(tick.laps_to_go) || needs_no_fuel_stop(tick)) return;

    const bool energy = reach->by_energy;
    if (reach->laps < 1) {
        if (!critical_line_.start_if_due(tick.now)) return;
        return lines.add({.key = energy ? "fuel.energy_critical_pit" : "fuel.critical_pit",
                          .priority = Priority::critical,
                          .expiry_s = 10,
                          .reason = tick.texts.translate(
                              energy ? "reason.fuel.energy_less_than_lap" : "reason.fuel.less_than_lap",
                              {rate(tick, *reach)})});
    }
    if (has_to_stay_out(tick)) return;
    const bool plans_stop = pit_wall_plans(tick);
    if (plans_stop && Radio::calls_places(tick)) return;
    // At the end of the next lap it would be too late.
    if (last_lap_with(tick, reach->laps) <= tick.frame.lap_number) {
        if (called_in_on_ == tick.frame.lap_number || !call_line_.start_if_due(tick.now)) return;
        return lines.add({.key = pit_call_key(tick),
                          .priority = Priority::critical,
                          .expiry_s = 10,
                          .reason = tick.texts.translate(
                              energy ? "reason.fuel.energy_less_than_lap" : "reason.fuel.less_than_lap",
                              {rate(tick, *reach)})},
                         [lap = tick.frame.lap_number](FuelLevel& self) { self.called_in_on_ = lap; });
    }
    if (plans_stop) return;
    const int below = reach->laps < 2 ? 2 : 3;
    if (told_below_ == below || !low_line_.start_if_due(tick.now)) return;
    coaching::CoachingMessage low = low_line(*reach);
    low.reason = tick.texts.translate(energy ? "reason.fuel.energy_plan_pit" : "reason.fuel.plan_pit",
                                      {rate(tick, *reach)});
    lines.add(std::move(low), [below](FuelLevel& self) { self.told_below_ = below; });
}

// On the grid some games still let him load another setup; later he can at least plan the stop. He may have
// come with what was in the tank for qualifying.
void FuelLevel::judge_start(const Tick& tick, Lines& lines) {
    constexpr std::int32_t last_lap = 2;
    const bool has_time = tick.frame.speed < 5 || !is_race_under_way(tick) || is_place_worth_a_word(tick);
    if (told_short_start_ || tick.is_settling || tick.frame.lap_number > last_lap || !has_time
        || !starts_short_of_fuel(tick) || !start_line_.start_if_due(tick.now))
        return;
    lines.add({.key = "fuel.short_start", .priority = Priority::high, .expiry_s = 20},
              [](FuelLevel& self) { self.told_short_start_ = true; });
}

// Nobody is called in by it: in Formula 1 there is no fuel to be had, and Forza Motorsport does not say how
// long its race is. The driver saves what is missing, or hears what he has.
void FuelLevel::judge_without_litres(const Tick& tick, Lines& lines) {
    constexpr float noticeable = 0.1F;  // laps
    constexpr std::int32_t reminder = 3;
    const auto laps = laps_without_litres(*tick.coaching_state.fuel.get(), tick.frame);
    if (!laps) return;
    if (tick.laps_to_go) {
        if (!tick.analysis_enabled) return;  // at the start he has other things to do
        const std::int32_t lap = tick.frame.lap_number;
        const bool is_known = told_short_on_ && lap - *told_short_on_ < (is_last_lap(tick) ? 1 : reminder);
        if (!(*laps > 0) || *laps > *tick.laps_to_go - noticeable || is_known
            || !tight_line_.start_if_due(tick.now))
            return;
        return lines.add({.key = "fuel.final_lap_tight",
                          .priority = Priority::high,
                          .expiry_s = 8,
                          .trigger = Trigger::save_fuel},
                         [lap](FuelLevel& self) { self.told_short_on_ = lap; });
    }
    const int below = static_cast<int>(std::ceil(*laps));
    if (below > 3) return told_below_.reset();
    if (*laps < 0.9F || told_below_ == below || !low_line_.start_if_due(tick.now)) return;
    lines.add(low_line({*laps}), [below](FuelLevel& self) { self.told_below_ = below; });
}

// Too late for a stop. With the last drops nothing helps any more.
void FuelLevel::judge_last_lap(const Tick& tick, const Reach& reach, Lines& lines) {
    constexpr float reserve = 0.2F, last_drops = 0.5F;  // laps, l
    const float* fuel = tick.frame.fuel.if_told();
    const bool is_tight = reach.laps < std::min(tick.laps_to_go.value_or(1) + reserve, 1.0F);
    if (!is_tight || reach.by_energy || !fuel || *fuel <= last_drops
        || tick.frame.outcome != telemetry::Outcome::open)
        return;
    if (told_tight_ || !tight_line_.start_if_due(tick.now)) return;
    lines.add({.key = "fuel.final_lap_tight",
               .priority = Priority::high,
               .expiry_s = 8,
               .trigger = Trigger::save_fuel,
               .reason = tick.texts.translate("reason.fuel.final_lap",
                                              {{"litres", fmt::format("{:.1f}", *fuel)}, rate(tick, reach)})},
              [](FuelLevel& self) { self.told_tight_ = true; });
}

void FuelLevel::lap_done(const Tick& tick, Lines& lines) {
    constexpr float thirsty = 1.2F;
    const auto used = tick.lap->fuel_used;
    if (!tick.race || !used || !tick.fuel_per_lap || *used <= thirsty * *tick.fuel_per_lap) return;
    const auto reach = reach_with(fuel_laps(tick), tick);
    if (!reach || reach->is_enough(tick.laps_to_go) || !save_line_.start_if_due(tick.now)) return;
    lines.add({.key = "fuel.save",
               .priority = Priority::medium,
               .expiry_s = 6,
               .trigger = Trigger::save_fuel,
               .reason = tick.texts.translate(
                   "reason.fuel.above_average",
                   {{"pct", fmt::format("{:.0f}", (*used / *tick.fuel_per_lap - 1) * 100)}})});
}

}
