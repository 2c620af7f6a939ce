/*
 * Works out how many laps the car can still drive and, from that, on which laps it can stop and
 * what it must leave the pits with. Fuel and energy are each turned into laps by what a lap takes,
 * and shorter_of() lets the one that ends first count. Where too little is known, the optional
 * results stay empty.
 */
#include "driving/analyses/strategy/reach.h"

#include "base/numbers.h"
#include "driving/coaching_state.h"
#include "driving/laps/fuel_tracker.h"

#include <algorithm>
#include <cmath>

namespace driving {

namespace {
constexpr float spare_laps = 0.1F;  // no lap takes exactly what the last ones did

std::optional<float> energy_per_lap(const Tick& tick) {
    return tick.coaching_state.fuel.get()->energy_per_lap(tick.frame.session);
}

std::optional<Reach> shorter_of(std::optional<float> fuel_laps, std::optional<float> energy,
                                std::optional<float> energy_per_lap) {
    // A missing level or rate gives 0, infinity or NaN here, and the next test lets none of them
    // through.
    const float energy_laps = energy.value_or(0) / energy_per_lap.value_or(0);
    if (energy_laps > 0 && std::isfinite(energy_laps) && (!fuel_laps || energy_laps < *fuel_laps))
        return Reach{energy_laps, true};
    return fuel_laps ? std::optional(Reach{*fuel_laps}) : std::nullopt;
}

std::optional<float> full_stint(const telemetry::TelemetryData& frame, float fuel_per_lap,
                                std::optional<float> energy_per_lap) {
    const float* tank = frame.fuel_capacity.if_told();
    if (!tank || !(fuel_per_lap > 0)) return std::nullopt;
    const float by_fuel = *tank / fuel_per_lap;
    // Energy is a share of 1: at 0.04 a lap it lasts 25 laps, so a tank good for 33 does not help.
    return energy_per_lap ? std::min(by_fuel, 1 / *energy_per_lap) : by_fuel;
}
}

std::optional<float> fuel_laps(const Tick& tick) {
    const float* fuel = tick.frame.fuel.if_told();
    if (!fuel || !(*fuel > 0) || !(tick.fuel_per_lap > 0.0F)) return std::nullopt;
    return std::min(*fuel / *tick.fuel_per_lap, 200.0F);
}

bool runs_dry_before_flag(const Tick& tick) {
    const auto reach = reach_with(fuel_laps(tick), tick);
    return reach && tick.laps_to_go && reach->laps < *tick.laps_to_go;
}

float laps_by_game(const Tick& tick) {
    const float by_game = tick.frame.fuel_estimated_laps;
    const bool is_doubtful = tick.coaching_state.fuel.get()->was_neutralized_lately();
    // After a neutralization the smaller figure counts: 14 laps by the game and 11 by the car's
    // own laps give 11. A 0 from the game stays 0, so callers still see that it has none.
    return is_doubtful ? std::min(by_game, fuel_laps(tick).value_or(by_game)) : by_game;
}

float usual_burn(const Tick& tick) { return tick.fuel_per_lap.value_or(0) + tick.fuel_saved_per_lap; }

std::optional<float> fuel_to_the_end(const Tick& tick) {
    const auto laps = laps_to_drive(tick);
    if (!laps || !(tick.fuel_per_lap > 0.0F)) return std::nullopt;
    return fuel_to_the_end(*laps, usual_burn(tick));
}

std::int32_t last_lap_with(const Tick& tick, float laps) {
    const float whole =
        std::floor(tick.laps_driven + std::min(laps, 1000.0F) - spare_laps - tick.laps_to_green);
    // At 10.4 laps driven, 3.2 in reach and no formation lap left, this is lap 13. With only 0.3
    // in reach the floor gives 10, which is already over, so the lap he is on counts: 11.
    return std::max(static_cast<std::int32_t>(whole), static_cast<std::int32_t>(tick.laps_driven) + 1);
}

std::int32_t first_lap_to_stop(const Tick& tick, std::int32_t last) {
    const auto stint = full_stint(tick);
    if (!stint || !(*stint > 1) || !tick.laps_to_go) return 0;
    const float end = tick.laps_driven + *tick.laps_to_go, lasts = *stint - spare_laps;
    // If the race ends at 50, `last` is 18 and a stint lasts 20.4 laps, the 32 laps after it take
    // two stints, and 50 - 40.8 = 9.2 makes lap 10 the first. After an earlier stop two stints
    // would not reach the end.
    const float stints = std::ceil((end - static_cast<float>(last)) / lasts);
    return std::min(saturated<std::int32_t>(std::ceil(end - stints * lasts)), last);
}

std::optional<float> full_stint(const Tick& tick) {
    return full_stint(tick.frame, tick.fuel_per_lap.value_or(0), energy_per_lap(tick));
}

std::optional<float> stints_short(const FuelTracker& fuel, const telemetry::TelemetryData& frame,
                                  float laps_left, std::optional<float> laps_to_go) {
    const auto stint = full_stint(frame, fuel.best_known().per_lap, fuel.energy_per_lap(frame.session));
    if (!stint || !laps_to_go) return std::nullopt;
    return std::max((*laps_to_go - laps_left) / *stint, 0.0F);
}

std::optional<float> energy_from(std::int32_t lap, const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    const auto per_lap = energy_per_lap(tick);
    if (!session.ve_fraction || !per_lap || !tick.laps_to_go) return std::nullopt;
    const float reserve = session.total_race_laps > 0 ? 0 : 1;  // by time it may last a lap longer
    const float laps = tick.laps_driven + *tick.laps_to_go - static_cast<float>(lap) + reserve;
    // While he saves, a lap takes less energy than usual, so the rate is scaled back up to the
    // usual burn.
    const float without_saving = tick.fuel_per_lap > 0.0F ? usual_burn(tick) / *tick.fuel_per_lap : 1;
    // The reserve for litres serves for shares as well: 17.5 laps at 0.04 need 0.735 with it.
    return std::clamp(fuel_to_the_end(laps, *per_lap * without_saving), 0.0F, 1.0F);
}

std::optional<Reach> reach_with(std::optional<float> fuel_laps, const Tick& tick) {
    return shorter_of(fuel_laps, tick.frame.session.ve_fraction, energy_per_lap(tick));
}

std::optional<Reach> shown_reach(const FuelTracker& fuel, std::optional<float> litres,
                                 const telemetry::TelemetryData& frame) {
    // A share of the tank goes before litres. A 0 becomes none below, so that energy alone can
    // still give a reach.
    const float laps =
        laps_without_litres(fuel, frame).value_or(fuel.laps_with(litres, frame.fuel_estimated_laps));
    return shorter_of(laps > 0 ? std::optional(laps) : std::nullopt, frame.session.ve_fraction,
                      fuel.energy_per_lap(frame.session));
}

std::optional<float> laps_without_litres(const FuelTracker& fuel, const telemetry::TelemetryData& frame) {
    if (!frame.share_of_tank) return std::nullopt;
    if (frame.fuel_estimated_laps > 0) return frame.fuel_estimated_laps;
    return fuel.laps_with_share(*frame.share_of_tank);
}

}
