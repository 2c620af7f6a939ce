/*
 * Weighs the fuel or energy left against what the rest of the race takes and grades the shortfall.
 * race_fuel() gathers the figures from a tick, with energy turned into litres, and the methods of
 * RaceFuel judge them. They divide by laps, which race_fuel() lets through only above zero.
 */
#include "driving/analyses/strategy/race_fuel.h"

#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/reference/references.h"

#include <algorithm>

namespace driving {

namespace {
// Of what a lap takes, for who has been told. With two laps to go he has had his time to do it; a little
// later it is decided.
constexpr float at_the_very_most = 0.4F;
float still_possible(float laps) { return laps >= 2 || laps < 1.5F ? at_the_very_most : 0.2F; }

bool saves_all_the_way(const std::optional<RaceFuel>& fuel, const Tick& tick) {
    return fuel && fuel->gets_home_by_saving() && !fuel->stop_is_quicker(tick.references.pit_loss);
}

}

bool RaceFuel::can_be_saved() const {
    // Until he has been told, the limit is a quarter of a lap's fuel and at most 0.9 l: 0.75 l at
    // 3 l a lap, 0.9 l at 4.
    return to_save() <= (saves ? still_possible(laps) * burn : std::min(0.9F, burn / 4));
}

// With 10 laps to go, 6 l missing and 3 l a lap, saving 1.2 l a lap takes 5 laps, so 5 are left to
// begin.
float RaceFuel::laps_to_save() const { return laps - missing / (at_the_very_most * burn); }

bool RaceFuel::gets_home_by_saving() const { return !stops_anyway && can_be_saved(); }

bool RaceFuel::stop_is_quicker(std::optional<float> pit_loss) const {
    // The laps cancel out, which leaves 4 s per missing litre: at a pit loss of 25 s more than 7.5
    // l must be missing.
    return grade() == Grade::critical && laps >= 4 && pit_loss
           && laps * second_per_litre * to_save() > 1.2F * *pit_loss;
}

RaceFuel::Grade RaceFuel::grade() const {
    const float negligible = std::min(0.5F, burn / 2);
    if (is_enough || missing <= negligible || stops_anyway) return Grade::comfortable;
    if (!can_be_saved()) return Grade::impossible;
    // At 3 l a lap, more than 0.3 l to save is marginal and more than 0.6 l critical.
    const float noticeable = std::min(0.3F, burn / 10);  // l a lap: a small car takes little
    return to_save() > 2 * noticeable ? Grade::critical
           : to_save() > noticeable   ? Grade::marginal
                                      : Grade::comfortable;
}

bool RaceFuel::runs_dry() const { return missing > fuel_to_the_end(laps, burn) - laps * burn; }

std::optional<RaceFuel> race_fuel(const Tick& tick) {
    const auto by_fuel = fuel_laps(tick), needed = fuel_to_the_end(tick), stint = full_stint(tick);
    if (!tick.race || !by_fuel || !needed || !(tick.laps_to_go > 0.0F)) return std::nullopt;
    const Reach reach = *reach_with(by_fuel, tick);
    const float by_game = reach.by_energy ? 0 : laps_by_game(tick);
    const float laps = *laps_to_drive(tick);
    const float per_lap = *tick.fuel_per_lap;
    // The reach counts laps at the present burn; without saving it shrinks: 10 laps at 2.7 l are 9
    // at 3 l.
    const float without_saving = (by_game > 0 ? by_game : reach.laps) * per_lap / usual_burn(tick);
    return RaceFuel{.laps = *tick.laps_to_go,
                    .missing = *needed - reach.laps * per_lap,
                    .burn = usual_burn(tick),
                    .is_enough = without_saving >= laps + 0.5F,
                    .by_energy = reach.by_energy,
                    .stops_anyway = owes_stop(tick.frame.session),
                    .saves = tick.saves_fuel,
                    .fits_tank = !stint || *needed <= *stint * per_lap};
}

bool gets_home_by_saving(const Tick& tick) { return saves_all_the_way(race_fuel(tick), tick); }

bool needs_no_fuel_stop(const Tick& tick) {
    const auto fuel = race_fuel(tick);
    return saves_all_the_way(fuel, tick) && (fuel->missing <= 0 || tick.allows(6, "level6_fuel_strategy"));
}

}
