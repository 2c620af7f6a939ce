#include "driving/analyses/strategy/pit_window.h"

#include "base/log.h"
#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/incidents/risk.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/analyses/strategy/decide_stop.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/analyses/strategy/weather_strategy.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/laps_to_go.h"
#include "driving/reference/references.h"
#include "driving/tick/race_moment.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

constexpr float critical_laps = 2, window_laps = 6;  // that the car can still go
constexpr std::int32_t known_for_laps = 5;           // that he remembers the lap of his stop
constexpr float unknown_laps = std::numeric_limits<float>::max();
constexpr std::string_view tyre_loss = "pitwin.tire_deg";

CoachingMessage line(std::string key, Priority priority, double expiry_s, NamedValues values = {}) {
    return {.key = std::move(key), .values = std::move(values), .priority = priority, .expiry_s = expiry_s};
}

std::string whole(float value) { return fmt::format("{:.0f}", value); }

// By the game's own reckoning, where it has one. Without litres no stop is planned.
Reach reach_of(const Tick& tick) {
    const float by_game = tick.frame.fuel.is_told() ? laps_by_game(tick) : 0;
    const auto laps = by_game > 0 ? std::optional(by_game) : fuel_laps(tick);
    return reach_with(laps, tick).value_or(Reach{unknown_laps});
}

// Until his first lap has been reckoned, nobody knows whether saving would do.
bool may_get_home_by_saving(const Tick& tick, const Reach& reach) {
    return !reach.by_energy && tick.frame.fuel.if_told() && !tick.fuel_per_lap;
}

// FuelStrategy names the lap when the stint begins.
bool is_told_his_stop(const Tick& tick) {
    const auto fuel = race_fuel(tick);
    return fuel && fuel->fits_tank && fuel->grade() == RaceFuel::Grade::impossible
           && tick.allows(6, "level6_fuel_strategy");
}

// The window of the mandatory stop opens before the end of this lap, or nobody knows.
bool will_owe_stop_by(std::int32_t lap, const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    const auto window = stop_window_to_come(tick);
    return owes_stop(session) && has_stop_window(session) && (!window || window->first_lap <= lap);
}

// Per cent of the thinnest, when that is little
std::optional<float> worn_pads(const Tick& tick) {
    const telemetry::Wheels* pads = tick.frame.pads_left.if_told();
    if (!pads || std::ranges::min(*pads) > 25) return std::nullopt;
    return std::ranges::min(*pads);
}

// Whoever stops at his box has not served a drive-through.
std::string penalty_call_key(const Tick& tick) {
    const bool only_drives_through = tick.frame.penalty == telemetry::Penalty::drive_through
                                     && tyres_to_fit(tick) == telemetry::Tyre::unknown;
    return only_drives_through ? "radio.pit_call_drive_through" : pit_call_key(tick);
}

// Who is served has not served it, and needs another stop for his fuel. Of some penalties nobody knows.
void call_in_for_penalty(const Tick& tick, FuelStopPlan& plan) {
    const bool takes_nothing =
        tick.frame.penalty != telemetry::Penalty::to_serve || plan.kind == FuelStopPlan::Kind::no_stop;
    call_in(plan, tick, penalty_to_serve);
    if (!takes_nothing) return;
    plan.litres_to_add = 0;
    plan.energy_to_set.reset();
}

}

// A flashback may have undone it, and behind a safety car it has to wait.
static bool can_serve_penalty(const Tick& tick) {
    return tick.frame.has_to_pit_for_penalty() && !is_behind_safety_car(tick);
}

void PitWindow::observe(const Tick& tick) {
    if (!tick.fuel_per_lap) first_reckoned_.start(tick.now);
    if (gets_home_by_saving(tick)) needed_no_stop_.start(tick.now);
    const telemetry::TelemetryData& frame = tick.frame;
    const float* fuel = frame.fuel.if_told();
    const bool was_refuelled = fuel && last_fuel_ > 0 && *fuel > last_fuel_ + 5;
    if (frame.is_in_pit || was_refuelled) {
        stint_ = {};
        if (frame.session.stint_time_remaining_ms > 0) told_stage_ = MandatoryStop::Stage::none;
        tick.radio_calls.forget("strategy");
    }
    if (frame.is_in_pit || frame.is_in_pit_lane || was_refuelled)  // a drive-through has no stop
        tick.radio_calls.forget("pitcall");
    if (!can_serve_penalty(tick) && std::exchange(is_called_for_penalty_, false)) {
        tick.radio_calls.forget("pitcall");
        called_in_on_ = 0;
    }
    if (fuel) last_fuel_ = *fuel;
    const auto owed = frame.session.missing_mandatory_pits_count(), before = std::exchange(owed_, owed);
    if (owed > 0 && owed < before) told_stage_ = MandatoryStop::Stage::none;  // there is another one to come
}

void PitWindow::lap_done(const Tick& tick) {
    const LapResult& lap = *tick.lap;
    const bool is_typical =
        !lap.exclusion && !lap.is_outlier && !lap.driven.visited_pit_lane && !lap.notes.was_neutralized;
    stint_.pace.lap_done(is_typical ? std::optional(static_cast<float>(lap.driven.lap_time)) : std::nullopt);
}

void PitWindow::judge(const Tick& tick, Lines& lines) {
    if (tick.frame.speed <= 5 || is_last_lap(tick)) return;
    if (has_to_stay_out(tick)) return tick.radio_calls.forget("pitcall");
    // What still waits there would be heard behind the entry. On the next lap he is called in again.
    if (tick.frame.has_to_pit_for_penalty() && !can_still_come_in(tick)) tick.radio_calls.forget("pitcall");
    call_in(tick);
    if (!stint_.stop_known_since && is_told_his_stop(tick)) stint_.stop_known_since = tick.frame.lap_number;
    auto stop = mandatory_stop(tick);
    bool ends_by_fuel = false;
    if (stop) {  // he has one window: the fuel may close it before the rules do
        const std::int32_t by_fuel = last_lap_with(tick, reach_of(tick).laps) - tick.frame.lap_number + 1;
        ends_by_fuel = by_fuel < stop->chances;
        stop->chances = std::clamp(by_fuel, 1, stop->chances);
    }
    Line line = about_rules(tick, stop, ends_by_fuel);
    if (!line && pause_.is_due(tick.now)) line = about_stint(tick, stop);
    // First he hears that he has to stop.
    if (!line && pause_.is_due(tick.now) && first_reckoned_.is_due(tick.now))
        line = about_refuelling(tick, stop);
    if (!line) return;
    pause_ = {line->line.key == tyre_loss ? 90.0 : 60.0, tick.now};
    if (line->line.priority == Priority::critical) stint_.owes_call = true;
    call_in(tick);
    lines.add(std::move(*line));
}

// "You have a drive-through" does not tell everybody what to do. He hears it on each lap until he has come.
bool PitWindow::owes_call_for_penalty(const Tick& tick) const {
    return can_serve_penalty(tick) && is_called_in(tick) && called_in_on_ != tick.frame.lap_number
           && can_still_come_in(tick);
}

// "Box this lap", and not while there is fuel for another one.
void PitWindow::call_in(const Tick& tick) {
    constexpr float in_time_s = 45;
    const bool nears_pits = seconds_to_pits(tick) <= in_time_s;
    const auto owed = mandatory_stop(tick);
    const bool is_for_fuel = stint_.told_critical_lap && !(owed && owed->chances == 1);
    // The rules call him in when the lap begins: he hears it again before the pit entry.
    const bool is_due =
        stint_.owes_call
        && (is_for_fuel ? last_lap_with(tick, reach_of(tick).laps) <= tick.frame.lap_number : nears_pits);
    if (!is_due && !(nears_pits && owes_call_for_penalty(tick))) return;
    stint_.owes_call = false;
    is_called_for_penalty_ = !is_due;
    called_in_on_ = tick.frame.lap_number;
    tick.radio_calls.add({.key = is_due ? pit_call_key(tick) : penalty_call_key(tick),
                          .priority = Priority::high,
                          .kind = "pitcall"});
}

PitWindow::Line PitWindow::about_rules(const Tick& tick, const std::optional<MandatoryStop>& stop,
                                       bool ends_by_fuel) {
    using Stage = MandatoryStop::Stage;
    if (!stop || stop->stage <= told_stage_) return std::nullopt;
    const bool is_last = stop->stage >= Stage::named_lap, is_open = stop->stage == Stage::open;
    const bool comes_in_now = is_called_in(tick) || Risk::calls_in_for_repairs(tick);
    if (!is_last && (!pause_.is_due(tick.now) || tick.end_is_guessed || comes_in_now)) return std::nullopt;
    const bool was_open = std::exchange(told_stage_, stop->stage) == Stage::open;
    const std::int32_t lap = tick.frame.lap_number, told_lap = std::exchange(told_stage_lap_, lap);
    if (was_open && !is_last && lap <= told_lap + 1) return std::nullopt;  // he has just heard how many laps
    log_info(
        "[PIT_WINDOW] CVX-6040 mandatory stop call {}{}: race {:.0f}s, window {:.0f}..{:.0f}s, {} entries "
        "left",
        is_last   ? "LastLap"
        : is_open ? "Open"
                  : "Closing",
        stop->ends_stint ? " of the stint" : "", stop->now, stop->start, stop->end, stop->chances);
    // Whether it would count later, too, he may know.
    if (stop->stage == Stage::named_lap) return line("pitwin.mandatory_this_lap", Priority::high, 6);
    if (is_last)
        return line(stop->ends_stint ? "pitwin.stint_last_lap" : "pitwin.mandatory_last_lap",
                    Priority::critical, 6);
    const char* key = stop->ends_stint ? (ends_by_fuel ? "voice.stop_by_lap" : "pitwin.stint_closing")
                      : is_open        ? "pitwin.mandatory_open"
                                       : "pitwin.mandatory_closing";
    CoachingMessage call =
        line(key, Priority::high, 6, {{"laps", stop->chances}, {"lap", lap + stop->chances - 1}});
    call.trigger = coaching::Trigger::pit_window_mandatory;
    return call;
}

PitWindow::Line PitWindow::about_stint(const Tick& tick, const std::optional<MandatoryStop>& owed) {
    const Reach reach = reach_of(tick);
    if (reach.is_enough(tick.laps_to_go)) return std::nullopt;
    const bool saves = needs_no_fuel_stop(tick);
    const std::int32_t now = tick.frame.lap_number, last = last_lap_with(tick, reach.laps);
    if (is_called_in(tick) && last > now) return std::nullopt;
    if (!saves && reach.laps < critical_laps) return about_fuel(tick, reach);
    if (Line tyres = about_tyres(tick)) return tyres;
    if (Line brakes = about_brakes(tick)) return brakes;
    const bool knows_lap =
        is_told_his_stop(tick) && now - stint_.stop_known_since.value_or(now) < known_for_laps;
    if (saves || reach.laps > window_laps || may_get_home_by_saving(tick, reach) || stint_.told_open
        || knows_lap)
        return std::nullopt;
    if (owed && now + owed->chances - 1 <= last) return std::nullopt;  // the rules call him in before
    if (!owed && will_owe_stop_by(last, tick)) return std::nullopt;    // they will
    const std::int32_t first = std::max({last - 2, now, first_lap_to_stop(tick, last)});
    return Remark(line("pitwin.open", Priority::high, 6,
                       {{"open", std::to_string(first)},
                        {"close", std::to_string(last)},
                        {"laps", last - first + 1},
                        {"ctx", way_to_pits(tick)}}),
                  [](PitWindow& self) { self.stint_.told_open = true; });
}

PitWindow::Line PitWindow::about_fuel(const Tick& tick, const Reach& reach) {
    const std::int32_t now = tick.frame.lap_number;
    if (stint_.told_critical_lap && std::abs(now - *stint_.told_critical_lap) <= 2) return std::nullopt;
    stint_.told_critical_lap = now;
    // With this one. He has to come in at the end of the last, and not half a lap later.
    const std::int32_t laps = last_lap_with(tick, reach.laps) - now + 1;
    const std::string how_long = tick.texts.translate(laps > 1 ? "pitwin.laps_many" : "pitwin.laps_one",
                                                      {{"laps", laps}, {"pit", way_to_pits(tick)}});
    return line(reach.by_energy ? "pitwin.energy_critical" : "pitwin.critical", Priority::critical, 8,
                {{"suffix", how_long}});
}

std::optional<float> PitWindow::costly_tyres(const Tick& tick) const {
    if (stint_.pace.laps() < 8) return std::nullopt;
    const float loss = stint_.pace.loss_per_lap();
    const bool pays = !tick.laps_to_go || *tick.laps_to_go * loss >= tick.references.pit_loss.value_or(25);
    if (loss <= 0.3F || !pays) return std::nullopt;
    return loss;
}

PitWindow::Line PitWindow::about_tyres(const Tick& tick) const {
    const auto loss = costly_tyres(tick);
    if (stint_.told_tyres || !loss) return std::nullopt;
    return Remark(line(std::string(tyre_loss), Priority::medium, 5,
                       {{"deg", fmt::format("{:.1f}", *loss)}, {"laps", stint_.pace.laps()}}),
                  [](PitWindow& self) { self.stint_.told_tyres = true; });
}

PitWindow::Line PitWindow::about_brakes(const Tick& tick) const {
    const auto left = worn_pads(tick);
    if (stint_.told_brakes || !left) return std::nullopt;
    const NamedValue pct{"pct", whole(std::floor(*left))};
    return Remark(*left <= 10 ? line("pitwin.brake_critical", Priority::critical, 5, {pct})
                              : line("pitwin.brake_high", Priority::high, 5, {pct}),
                  [](PitWindow& self) { self.stint_.told_brakes = true; });
}

// The amount that is set in the car for the stop, against the one that it takes.
PitWindow::Line PitWindow::about_refuelling(const Tick& tick, const std::optional<MandatoryStop>& stop) {
    const telemetry::TelemetryData& frame = tick.frame;
    if (!stop && !needed_no_stop_.is_due(tick.now)) return std::nullopt;
    const FuelStopPlan plan = fuel_stop_plan(tick);
    if (plan.energy_to_set) return about_energy(plan, tick);
    const float* set = frame.mfd_fuel_to_add.if_told();
    if (!set || plan.kind == FuelStopPlan::Kind::no_plan) return std::nullopt;
    const float to_add = plan.litres_to_add;
    const std::int32_t last_lap = plan.stop_lap;
    const bool stops_for_fuel = plan.kind == FuelStopPlan::Kind::stop && last_lap - frame.lap_number < 4;
    // Without a window it can wait until the end is near.
    const auto too_early =
        has_stop_window(frame.session) ? MandatoryStop::Stage::none : MandatoryStop::Stage::open;
    const bool stops_for_rules = stop && stop->stage > too_early;
    if (!stops_for_fuel && !stops_for_rules) return std::nullopt;

    const float tolerance = std::max(*tick.fuel_per_lap, 5.0F), difference = to_add - *set;
    if (std::fabs(difference) < tolerance) return std::nullopt;
    const auto told = stint_.told_fuel_to_add;
    if (told && std::fabs(difference - *told) <= tolerance) return std::nullopt;
    log_info(
        "[PIT_WINDOW] CVX-6082 MFD fuel check: mfd {:.1f}L, needed {:.1f}L, burn {:.2f}L/lap, lap {}, fuel "
        "stop lap {}, mandatory open {}",
        *set, to_add, *tick.fuel_per_lap, frame.lap_number, last_lap, stops_for_rules);
    return Remark(
        line("pitwin.fuel_add_mfd", Priority::high, 6, {{"add", whole(to_add)}, {"mfd", whole(*set)}}),
        [difference](PitWindow& self) { self.stint_.told_fuel_to_add = difference; });
}

// Whatever is set: the game does not tell it.
PitWindow::Line PitWindow::about_energy(const FuelStopPlan& plan, const Tick& tick) const {
    constexpr std::int32_t in_time = 2;  // laps
    if (stint_.told_energy_to_set || plan.kind != FuelStopPlan::Kind::stop
        || plan.stop_lap - tick.frame.lap_number >= in_time)
        return std::nullopt;
    return Remark(line("pitwin.energy_to_set", Priority::high, 6,
                       {{"percent", whole(std::ceil(*plan.energy_to_set * 100))}}),
                  [](PitWindow& self) { self.stint_.told_energy_to_set = true; });
}

PitCall PitWindow::pit_call(const Tick& tick) const {
    using enum PitCall::Kind;
    const Reach reach = reach_of(tick);
    if (reach.is_enough(tick.laps_to_go))
        return {.kind = reach.laps == unknown_laps || owes_stop(tick.frame.session) ? not_yet : never};
    const bool saves = gets_home_by_saving(tick);
    if (!saves && reach.laps < critical_laps)
        return {.kind = critical, .value = reach.laps, .by_energy = reach.by_energy};
    if (const auto loss = costly_tyres(tick))
        return {.kind = tyres, .value = *loss, .stint_laps = static_cast<std::int32_t>(stint_.pace.laps())};
    if (const auto left = worn_pads(tick)) return {.kind = brakes, .value = *left};
    if (saves) return {.kind = never};
    if (reach.laps > window_laps || may_get_home_by_saving(tick, reach)) return {};
    return {.kind = window_open, .value = reach.laps, .by_energy = reach.by_energy};
}

void PitWindow::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    snapshot.figures.pit_call = pit_call(tick);
    // Before the start and behind a safety car nobody can serve it.
    if (is_race_under_way(tick) && tick.frame.has_to_pit_for_penalty() && !is_behind_safety_car(tick))
        call_in_for_penalty(tick, snapshot.fuel_stop);
    if (tick.race && Risk::calls_in_for_repairs(tick)) driving::call_in(snapshot.fuel_stop, tick, "repairs");
}

}
