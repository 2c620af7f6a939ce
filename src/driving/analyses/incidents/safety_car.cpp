#include "driving/analyses/incidents/safety_car.h"

#include "base/texts.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/laps_to_go.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/core.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using telemetry::OpponentData;

namespace {

CoachingMessage line(std::string_view what, Priority priority, NamedValues values = {}) {
    return {.key = fmt::format("safetycar.{}", what), .values = std::move(values), .priority = priority};
}

NamedValue number(std::string name, std::int64_t value) { return {std::move(name), value}; }

// Places by which the car is ahead of the driver; none when one of them is not known.
std::optional<std::int32_t> places_ahead(const OpponentData& car, const Tick& tick) {
    const auto place = tick.place.of(car);
    if (tick.place.position <= 0 || !place) return std::nullopt;
    return tick.place.position - *place;
}

bool is_rival_stopping(const OpponentData& car, const Tick& tick) {
    const std::int32_t ahead = places_ahead(car, tick).value_or(0);
    return !car.is_on_track() && ahead >= 1 && ahead <= 3;
}

// Until now he was to stay out.
std::optional<CoachingMessage> opened_lane(const Tick& tick) {
    const PitAdvice advice = pit_advice(tick);
    if (!advice.stops_now) return std::nullopt;
    return line("pits_open", Priority::critical, {{"reason", advice.reason}, {"ctx", way_to_pits(tick)}});
}

CoachingMessage deployment(const Tick& tick, bool follows_virtual_one) {
    const PitAdvice advice = pit_advice(tick);
    const NamedValue reason{"reason", advice.reason};
    if (advice.stops_now)
        return line(follows_virtual_one ? "full_pit_now" : "deploy_pit_now", Priority::critical,
                    {reason, {"ctx", way_to_pits(tick)}});
    return follows_virtual_one ? line("full_stay_out", Priority::high, {reason})
                               : line("deploy_stay_out", Priority::critical, {reason});
}

}

bool SafetyCar::matters(const Tick& tick) {
    const bool is_driving =
        tick.phase != telemetry::LapPhase::PreSession && tick.phase != telemetry::LapPhase::PostSession;
    return tick.race && is_driving && tick.frame.session.safety_car_status;
}

// The formation lap has a car in front, too, but no race to win there.
SafetyCar::Period SafetyCar::period_of(const Tick& tick) {
    const auto status = tick.frame.session.safety_car_status;
    return status == telemetry::safety_car::full          ? Period::full
           : status == telemetry::safety_car::virtual_car ? Period::virtual_car
                                                          : Period::none;
}

// Behind a flashback it has neither come out nor gone home: it is again as he knew it then.
void SafetyCar::observe(const Tick& tick) {
    if (gone_back_.step(tick)) period_ = period_of(tick);
}

void SafetyCar::judge(const Tick& tick, Lines& lines) {
    const Period now = period_of(tick);
    const Period before = std::exchange(period_, now);
    const bool is_closed = now == Period::full && pit_lane_is_closed(tick);
    const bool has_opened = std::exchange(was_closed_, is_closed) && !is_closed;
    had_pit_rule_ = now == Period::full && (had_pit_rule_ || tick.frame.session.pit_lane);
    follow_end(tick);
    if (!tick.in_pits)
        is_stop_wise_ = has_use_for_stop(tick) && !pit_lane_is_closed(tick) && !nears_restart(tick);
    Line found;
    if (now != before)
        found = about_change(tick, before);
    else if (has_opened && !tick.in_pits && !has_stopped(tick))
        found = opened_lane(tick);
    else if (now != Period::none && advice_.is_due(tick.now)) {
        found = about_stop(tick);
        if (!found) found = about_restart(tick);
    }
    if (!found) return;
    advice_.start(tick.now);
    lines.add(std::move(*found));
}

void SafetyCar::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    if (period_ == Period::full && is_stop_wise_ && !has_stopped(tick) && pit_advice(tick).stops_now)
        call_in(snapshot.fuel_stop, tick, "a cheap stop behind the safety car");
}

SafetyCar::Line SafetyCar::about_change(const Tick& tick, Period before) {
    const auto tell_pit_wall = [&](std::string_view key) {
        tick.radio_calls.add(strategy_call(tick.texts.translate(key)));
    };
    if (period_ == Period::none) {
        // The leader is home, and those behind him come in as they are.
        if (tick.frame.session.session_phase == telemetry::session_phase::over) return std::nullopt;
        if (tick.in_pits) return line("green_flag_in_pits", Priority::critical);
        const std::int32_t laps = tick.frame.lap_number - first_lap_;
        if (laps < 1) return line("green_flag", Priority::critical);
        // Whom his fuel takes home is told to push, and not to watch it.
        if (const auto fuel = race_fuel(tick); !fuel || fuel->missing > 0)
            tell_pit_wall("radio.strat.green_flag");
        if (before == Period::virtual_car) return line("green_flag", Priority::critical);
        return line("green_flag_laps", Priority::critical, {number("laps", laps)});
    }
    if (before == Period::full) return line("sc_to_vsc", Priority::high);
    if (before == Period::none) {
        since_ = tick.now;
        first_lap_ = tick.frame.lap_number;
        stops_before_ = tick.own_pits.stops;
        is_stop_praised_ = is_restart_told_ = false;
    }
    if (period_ == Period::virtual_car) {
        if (has_use_for_stop(tick)) tell_pit_wall("radio.strat.sc_deployed");
        return line("vsc_deployed", Priority::critical);
    }
    if (tick.in_pits || has_stopped(tick)) return std::nullopt;
    return deployment(tick, before == Period::virtual_car);
}

SafetyCar::Line SafetyCar::about_stop(const Tick& tick) {
    if (tick.in_pits || has_stopped(tick)) {
        if (std::exchange(is_stop_praised_, true) || !tick.in_pits || !is_stop_wise_) return std::nullopt;
        return line("pit_confirm", Priority::medium);
    }
    if (!is_stop_wise_) return std::nullopt;
    const auto& cars = tick.standings.opponents;
    const auto rival =
        std::ranges::find_if(cars, [&](const auto& car) { return is_rival_stopping(car, tick); });
    if (rival != cars.end())
        return line("competitor_pit", Priority::high, {number("p", *tick.place.of(*rival))});

    const double passed = tick.now - since_;
    const auto is_near_and_has_not = [&](const OpponentData& car) {
        const auto ahead = places_ahead(car, tick);
        return ahead && std::abs(*ahead) <= 5 && car.pit_stops == 0;
    };
    const auto count = std::ranges::count_if(cars, is_near_and_has_not);
    if (passed <= 30 || passed >= 90 || tick.laps_to_go.value_or(99) <= 2 || count == 0) return std::nullopt;
    return line("pit_reminder", Priority::medium, {number("count", count), {"ctx", way_to_pits(tick)}});
}

// A period takes two minutes or ten. Games with a rule for the pit lane show its end: on the last lap behind
// the safety car there is none any more. Who came in at its end would stop under green. It begins when the
// leader crosses the line: those behind him are then still on their way to the pit entry.
void SafetyCar::follow_end(const Tick& tick) {
    const bool is_ending = period_ == Period::full && had_pit_rule_ && !tick.frame.session.pit_lane;
    if (!is_ending) return last_stop_lap_.reset();
    const bool is_on_his_way = lap_fraction(tick.frame, tick.pace) > 0.5F;
    if (!last_stop_lap_) last_stop_lap_ = tick.frame.lap_number - (is_on_his_way ? 0 : 1);
}

bool SafetyCar::nears_restart(const Tick& tick) const {
    return last_stop_lap_
           && (tick.frame.lap_number > *last_stop_lap_ || has_stopped(tick) || !has_use_for_stop(tick));
}

SafetyCar::Line SafetyCar::about_restart(const Tick& tick) {
    if (tick.in_pits || !nears_restart(tick) || is_restart_told_) return std::nullopt;
    return Remark(line("prepare_restart", Priority::high,
                       {number("laps", std::max(tick.frame.lap_number - first_lap_, 1))}),
                  [](SafetyCar& self) { self.is_restart_told_ = true; });
}

}
