#include "driving/analyses/strategy/fuel_strategy.h"

#include "base/row_for.h"
#include "coaching/trigger.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/analyses/strategy/decide_stop.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"
#include "driving/tick/race_moment.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

CoachingMessage line(std::string key, Priority priority, Trigger trigger = Trigger::none,
                     NamedValues values = {}) {
    return {.key = std::move(key),
            .values = std::move(values),
            .priority = priority,
            .expiry_s = 8,
            .trigger = trigger};
}

NamedValue save_of(float litres) { return {"save", litres_phrase(litres)}; }

}

// A while after the green flag, which lets no other line of the race engineer through at first.
void FuelStrategy::after_safety_car(const Tick& tick, const RaceFuel& fuel, const Told& now, Lines& lines) {
    constexpr double news_for_s = 90;
    constexpr float worth_saving = 0.15F;  // l a lap
    const bool was_out = std::exchange(safety_car_, is_behind_safety_car(tick));
    if (safety_car_ && !was_out) stops_before_ = tick.own_pits.stops;
    if (was_out && !safety_car_ && tick.own_pits.stops == stops_before_) {
        green_at_ = tick.now;
        green_line_.start(tick.now);
    }
    if (green_at_ && Cooldown{news_for_s, green_at_}.is_due(tick.now)) green_at_.reset();
    if (!green_at_ || safety_car_ || !green_line_.start_if_due(tick.now)) return;
    const WhenHeard knows = [](FuelStrategy& self) {
        self.green_at_.reset();
        self.told_ = {};
    };
    if (fuel.missing < -1 && !tick.frame.owes_penalty())
        lines.add(line("fuel.post_sc_push", Priority::medium), knows);
    else if (fuel.missing > 0.5F && fuel.to_save() > worth_saving && fuel.can_be_saved())
        lines.add(line("fuel.post_sc_save", Priority::high, Trigger::save_fuel, {save_of(fuel.to_save())}),
                  [now](FuelStrategy& self) {
                      self.green_at_.reset();
                      self.told_ = now;
                  });
}

// Who has been told to save goes on with it, and loses time, until he hears that it is enough. What a safety
// car has saved is told behind it.
void FuelStrategy::release(const Tick& tick, const RaceFuel& fuel, Lines& lines) {
    const float missing = fuel.missing + (tick.may_last_longer ? fuel.burn : 0);
    const bool may_push = told_.saves && told_.stops == tick.own_pits.stops && missing < 0
                          && !fuel.stops_anyway && !safety_car_ && !green_at_ && !tick.frame.owes_penalty();
    if (!may_push) return not_enough_.start(tick.now);
    if (!not_enough_.is_due(tick.now) || !pause_.start_if_due(tick.now)) return;
    lines.add(line("fuel.saved_enough", Priority::medium), [](FuelStrategy& self) { self.told_ = {}; });
}

// In the first corners he has other things to do.
bool FuelStrategy::matters(const Tick& tick) { return is_place_worth_a_word(tick); }

void FuelStrategy::judge(const Tick& tick, Lines& lines) {
    const auto fuel = race_fuel(tick);
    if (!fuel || fuel->laps < 2 || !fuel->fits_tank) return;
    const Grade grade = fuel->grade();
    const bool has_to_stop = grade == Grade::impossible || fuel->stop_is_quicker(tick.references.pit_loss);
    const bool saves = grade != Grade::impossible && saves_already(tick.fuel_saved_per_lap, fuel->to_save());
    const Told now{.grade = grade,
                   .lap = tick.frame.lap_number,
                   .to_save = fuel->to_save(),
                   .stop_lap = fuel_stop_plan(tick).stop_lap,  // as the overlay names it
                   .saves = saves || !has_to_stop,
                   .stops = tick.own_pits.stops};
    after_safety_car(tick, *fuel, now, lines);
    release(tick, *fuel, lines);
    if (!settle(now.grade, tick.now) || !pause_.is_due(tick.now) || !is_news(now, *fuel)) return;
    const bool waits = now.stop_lap == now.lap && has_to_stay_out(tick);
    if (has_to_stop && (waits || is_called_in(tick))) return;  // what he gets there may be enough
    if (refuels_when_called_in(*tick.coaching_state.driving.get())) return;
    pause_.start(tick.now);
    const Told before = std::exchange(offered_, now);
    const WhenHeard knows = [now](FuelStrategy& self) { self.told_ = now; };

    const NamedValue save = save_of(now.to_save), lap{"lap", std::to_string(now.stop_lap)};
    if (saves)
        return lines.add(line("fuel.keep_saving", Priority::medium, Trigger::save_fuel, {save}), knows);
    const bool energy = fuel->by_energy;
    if (now.grade == Grade::marginal)
        return lines.add(line(energy ? "fuel.energy_marginal" : "fuel.marginal", Priority::medium,
                              Trigger::save_fuel, {save}),
                         knows);
    if (now.grade == Grade::critical) {
        const float loss = RaceFuel::second_per_litre * now.to_save;  // s a lap
        return lines.add(fuel->stop_is_quicker(tick.references.pit_loss)
                             ? line(energy ? "fuel.energy_splash" : "fuel.critical_splash_lap",
                                    Priority::high, Trigger::none, {lap})
                             : line("fuel.critical_save", Priority::high, Trigger::save_fuel,
                                    {save, {"loss", Figure::rounded(loss, 1)}}),
                         knows);
    }
    lines.add(energy || fuel->laps > 3 ? line(energy ? "fuel.energy_splash" : "fuel.impossible_splash",
                                              Priority::critical, Trigger::none, {lap})
                                       : line("fuel.impossible_now", Priority::critical),
              knows);
    // In case that he cannot listen just now
    if (before.grade != now.grade || before.stop_lap != now.stop_lap)
        tick.radio_calls.add(
            {.key = energy ? "radio.strat.energy_cannot_finish" : "radio.strat.fuel_cannot_finish",
             .kind = "strategy"});
}

// With every corner the estimate moves a little, and at the line by a lap. Who takes over from a team-mate
// begins with the figures of his own last stint.
bool FuelStrategy::settle(Grade now, double time) {
    constexpr double settled_s = 20, stint_s = 120;
    const bool was_away = time - std::exchange(judged_at_, time) > stint_s;
    if (std::exchange(grade_, now) != now || time < since_ || was_away) since_ = time;
    return now != Grade::comfortable && time - since_ >= settled_s;
}

// The stop is told until he has heard it, and then once, unless it comes earlier. That he has to save is
// worth a reminder, the sooner the fewer laps he has left for it, but not when he will soon be told to stop.
// Who saves too little may still save more.
bool FuelStrategy::is_news(const Told& now, const RaceFuel& fuel) const {
    constexpr float clearly_more = 0.2F;  // l a lap
    constexpr std::int32_t least_laps = 2, most_laps = 3;
    const bool is_past = now.lap > told_.stop_lap;
    if (now.grade == Grade::impossible)
        return told_.grade != now.grade || is_past || now.stop_lap < told_.stop_lap;
    const bool is_reminder = told_.grade == Grade::marginal || told_.grade == Grade::critical;
    const float laps_in_time = now.lap - told_.lap <= most_laps ? 2 : 1;
    if (is_reminder && fuel.laps_to_save() < laps_in_time) return false;
    const auto known_for_laps =
        std::clamp(static_cast<std::int32_t>(fuel.laps_to_save()), least_laps, most_laps);
    return now.grade > told_.grade || now.to_save >= told_.to_save + clearly_more
           || std::abs(now.lap - told_.lap) >= known_for_laps;
}

void FuelStrategy::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    constexpr std::array<std::string_view, 4> words{"comfortable", "marginal", "critical", "impossible"};
    const auto fuel = race_fuel(tick);
    if (!fuel) return;
    const Grade now = fuel->grade();
    snapshot.fuel = {
        .feasibility = row_for(words, now),
        .litres_short = std::max(fuel->missing, 0.0F),
        .save_per_lap = std::max(fuel->to_save(), 0.0F),
        .splash =
            fuel->laps > 3 && (now == Grade::impossible || fuel->stop_is_quicker(tick.references.pit_loss)),
        .is_known = true,
        .runs_dry = fuel->runs_dry()};
}

}
