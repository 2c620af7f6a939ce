#include "driving/analyses/strategy/fuel_plan.h"

#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/coaching_state.h"
#include "driving/tick/race_moment.h"

#include <algorithm>
#include <cmath>

namespace driving {

std::optional<float> fuel_needed_for_race(float per_lap, std::string_view source, float remaining_s,
                                          float lap_time_s) {
    constexpr std::array<std::pair<std::string_view, float>, 4> margins_s{
        {{"session", 65.86F},
         {"historical_track", 329.3F},
         {"baseline", 395.16F},
         {"historical_fallback", 593.595F}}};
    const auto margin = std::ranges::find(margins_s, source, &decltype(margins_s)::value_type::first);
    if (!(per_lap > 0.5F && remaining_s > 0 && lap_time_s > 0) || margin == margins_s.end())
        return std::nullopt;
    const float litres = per_lap * ((remaining_s + margin->second) / lap_time_s + 1);
    return std::isfinite(litres) ? std::optional(litres) : std::nullopt;
}

namespace {

// Of a race by time, to the last lap; 0: its time is up
float seconds_to_go(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    const float clock = session.time_remaining_ms.value_or(0) / 1000;
    return clock > 0 ? clock + static_cast<float>(session.laps_after_zero) * tick.pace.value_or(0) : 0;
}

}

FuelStopPlan fuel_stop_plan(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const auto laps = fuel_laps(tick);
    auto needed = fuel_to_the_end(tick);
    const float *fuel = frame.fuel.if_told(), *tank = frame.fuel_capacity.if_told();
    if (!tick.race || !laps || !needed || !fuel) return {};
    const auto reach = reach_with(laps, tick);
    if (!reach) return {};
    // The larger reserve of a race by time is for filling up; it calls nobody in who gets to the end.
    const bool stops = (*needed > *fuel || reach->ends_by_energy(laps_to_drive(tick)))
                       && !gets_home_by_saving(tick) && !is_last_lap(tick);  // then only saving helps
    const float to_the_end = *needed;
    if (!(frame.session.total_race_laps > 0))
        needed = fuel_needed_for_race(usual_burn(tick), tick.coaching_state.fuel.get()->source(),
                                      seconds_to_go(tick), tick.pace.value_or(0))
                     .value_or(*needed);
    const float missing = std::max(*needed - *fuel, 0.0F);
    auto stop_lap = last_lap_with(tick, reach->laps);
    if (const auto owed = mandatory_stop(tick))
        stop_lap = std::min(stop_lap, frame.lap_number + owed->chances - 1);
    else if (const auto window = stop_window_to_come(tick))
        stop_lap = std::min(stop_lap, window->last_lap);
    return {.kind = stops ? FuelStopPlan::Kind::stop : FuelStopPlan::Kind::no_stop,
            .stop_lap = stop_lap,
            .first_lap = first_lap_to_stop(tick, stop_lap),
            .litres_to_add = tank ? std::min(missing, *tank) : missing,
            .burn_per_lap = usual_burn(tick),
            .needed = stops ? *needed : to_the_end,
            // He may come in a lap before the last one.
            .energy_to_set = energy_from(std::max(stop_lap - 1, frame.lap_number), tick),
            .energy_this_lap = energy_from(frame.lap_number, tick)};
}

void call_in(FuelStopPlan& plan, const Tick& tick, std::string_view reason) {
    plan.kind = FuelStopPlan::Kind::stop;
    plan.stop_lap = tick.frame.lap_number;
    plan.energy_to_set = energy_from(plan.stop_lap, tick);
    plan.called_in_for = reason;
}

}
