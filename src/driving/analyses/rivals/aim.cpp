/*
 * Judges whether the driver should attack, be careful or protect his place. aim_of joins the other
 * answers: the tyres, what holds him back, the laps left, the points and the cars around him. The
 * forecasts reckon in seconds: gain_of gives the difference in pace, meet_before_flag carries a
 * gap forward with it, and lost_at_flag brings in the penalties. Nothing is kept between calls; it
 * all comes from the tick and from what Rivals knows of the others' pace.
 */
#include "driving/analyses/rivals/aim.h"

#include "driving/analyses/car/tyre_compound.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/rivals/rivals.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/readings/tyre_temperatures.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace driving {

float tyre_fitness(const Tick& tick) {
    const auto temperature = mean_tyre_temperature(tick.frame);
    const TyreTemperatures window = tyre_temperatures_now(tick.frame, tick.game);
    // An unknown temperature counts as fit, so missing data alone does not forbid a fight.
    if (!temperature || (*temperature >= window.cold && *temperature <= window.optimal_max)) return 1;
    if (*temperature < window.cold) return 0.7F;
    // With optimal_max at 100 and critical at 110, 108 gives 0.85, 115 gives 0.7 and 125 gives
    // 0.5. Only the last is below spent_tyres; 0.7, as for cold tyres, still allows a fight but is
    // under the 0.8 that aim_of calls fit.
    return *temperature <= window.critical ? 0.85F : *temperature <= window.critical + 10 ? 0.7F : 0.5F;
}

namespace {

// With a best of 90000 ms a lap of 93000 is usual and one of 94000 is not. An unknown best comes
// in as 0 and makes no lap usual.
bool is_usual(std::int32_t last_ms, std::int32_t best_ms) {
    constexpr float held_up = 1.04F;  // by the pits, a spin, or rain
    return last_ms > 0 && static_cast<float>(last_ms) < held_up * static_cast<float>(best_ms);
}

// s that the flag adds to his time, less those that it adds to the other's
float lost_at_flag(const Neighbour& other, const Tick& tick) {
    const auto& cars = tick.standings.opponents;
    const auto car = std::ranges::find(cars, other.id, &telemetry::OpponentData::id);
    const int added = car == cars.end() ? 0 : car->penalties_seconds.value_or(0);
    // Above 0 it costs the driver more: 5 s of his against 2 s of the other's is 3. A car that is
    // not in the standings counts as having no penalty.
    return tick.frame.added_at_flag() - static_cast<float>(added);
}

// s a lap by which the other is quicker. Until their pace is known, the last lap of either tells, which the
// first one, from the grid, does not.
float gain_of(const Neighbour& other, const Tick& tick, const Rivals& rivals) {
    if (const auto known = rivals.advantage_of(other.id)) return *known;
    const telemetry::SessionOpponents& cars = tick.standings;
    const auto car = std::ranges::find(cars.opponents, other.id, &telemetry::OpponentData::id);
    if (car == cars.opponents.end() || std::min(car->lap_number, tick.frame.lap_number) <= 2) return 0;
    const std::int32_t own_ms = cars.player_last_lap_time_ms.value_or(0),
                       other_ms = car->last_lap_time_ms.value_or(0);
    const bool are_usual = is_usual(own_ms, cars.player_best_lap_time_ms.value_or(0))
                           && is_usual(other_ms, car->best_lap_time_ms.value_or(0));
    // 91000 ms against the other's 90500 is 0.5 s a lap for the other. The 0 also stands for
    // unknown, and with it meet_before_flag says no.
    return are_usual ? static_cast<float>(own_ms - other_ms) / 1000 : 0;
}

bool meet_before_flag(float gap, float gain_s, const Tick& tick) {
    constexpr float within_reach_s = 1.5F;
    constexpr float foreseeable = 20;  // laps: later there are other tires, or a stop
    // A gap of 4 s with 0.3 s gained a lap is down to 1 s after 10 laps, which is within reach;
    // after 5 laps it is 2.5 s, which is not. Unknown laps count as 20. Without a gain the answer
    // is no, however small the gap.
    return gain_s > 0
           && gap - gain_s * std::min(tick.laps_to_go.value_or(foreseeable), foreseeable) < within_reach_s;
}

// In the last laps: before them the other may serve his seconds at a stop.
bool wins_place_at_flag(const Tick& tick) {
    constexpr float last_laps = 3;
    const auto& ahead = tick.place.ahead;
    // 3 s behind a car that gets 5 s while he gets 1 s: 3 - 4 is below 0, so the place is his
    // without a pass.
    return ahead && tick.laps_to_go && *tick.laps_to_go <= last_laps
           && ahead->gap + lost_at_flag(*ahead, tick) < 0;
}

}

float in_hand_at_flag(const Tick& tick) {
    const auto& behind = tick.place.behind;
    if (!behind) return std::numeric_limits<float>::infinity();
    // Penalties of the car behind can cancel his own but are not credited beyond that: a gap of 4
    // s with 5 s against him alone leaves -1, and with 5 s against the other alone it stays 4.
    return behind->gap - std::max(lost_at_flag(*behind, tick), 0.0F);
}

bool gets_caught(const Tick& tick, const Rivals& rivals) {
    const auto& behind = tick.place.behind;
    return behind && meet_before_flag(in_hand_at_flag(tick), gain_of(*behind, tick, rivals), tick);
}

bool catches_next(const Tick& tick, const Rivals& rivals) {
    const auto& ahead = tick.place.ahead;
    // gain_of is the other's advantage, so the sign is turned to get what the driver gains.
    return ahead && meet_before_flag(ahead->gap, -gain_of(*ahead, tick, rivals), tick);
}

bool has_to_hold_back(const Tick& tick) {
    return tick.saves_fuel || tick.asked_to_save || has_wrong_tyres(tick.frame);
}

bool is_out_of_reach(const Tick& tick, const Rivals& rivals) {
    constexpr float much_quicker = 0.98F;
    constexpr float quicker_s = 0.2F;  // a lap; from 0.3 on he is told so, perhaps a moment later
    // An empty advantage compares as less than any number, so an unknown pace does not pass here.
    if (tick.place.ahead && rivals.advantage_of(tick.place.ahead->id) >= quicker_s) return true;
    const telemetry::SessionOpponents& cars = tick.standings;
    const auto car = std::ranges::find_if(cars.opponents, [&](const auto& other) {
        return tick.place.ahead && other.id == tick.place.ahead->id;
    });
    if (car == cars.opponents.end()) return false;
    std::int32_t own = cars.player_best_lap_time_ms.value_or(0), other = car->best_lap_time_ms.value_or(0);
    const std::int32_t own_last = cars.player_last_lap_time_ms.value_or(0),
                       other_last = car->last_lap_time_ms.value_or(0);
    // The last laps replace the best ones only when both are usual, so that a lap of one kind is
    // not set against a lap of the other.
    if (is_usual(own_last, own) && is_usual(other_last, other))
        std::tie(own, other) = std::tie(own_last, other_last);
    // Against his 90000 ms the other must be below 88200. A time of 0 is unknown and proves
    // nothing.
    return other > 0 && static_cast<float>(other) < much_quicker * static_cast<float>(own);
}

bool may_attack(const Tick& tick, const Rivals& rivals) {
    constexpr float within_reach_s = 2, under_attack_s = 0.5F;
    const auto& [ahead, behind] = std::tie(tick.place.ahead, tick.place.behind);
    // The costlier forecasts come last. A place that the flag will give him anyway is not worth a
    // fight, hence the final test.
    return ahead && ahead->gap < within_reach_s && !(behind && behind->gap < under_attack_s)
           && tyre_fitness(tick) >= spent_tyres && !has_to_hold_back(tick) && !is_out_of_reach(tick, rivals)
           && !wins_place_at_flag(tick);
}

bool needs_service(const Tick& tick) {
    if (owes_stop(tick.frame.session)) return true;
    // A driver who saves fuel is reckoned to get home on it, so a shortage then calls for no stop.
    return runs_dry_before_flag(tick) && !tick.saves_fuel;
}

// The last place with points and the first one without are worth the most.
Aim aim_of(const Tick& tick, const Rivals& rivals) {
    constexpr float fit = 0.8F, under_attack_s = 0.5F;
    constexpr std::int32_t many_laps = 100;  // nobody knows how many are left, or what they are worth
    const float tyres = tyre_fitness(tick);
    if (tyres < spent_tyres || has_to_hold_back(tick)) return Aim::protect;
    // With a stop still to come the count is 100, which keeps the rules for the last laps below
    // from applying.
    const std::int32_t laps =
        tick.laps_to_go && !needs_service(tick) ? whole_laps(*tick.laps_to_go) : many_laps;
    const std::int32_t position = tick.place.position;
    const bool has_points = position <= last_place_with_points;
    const bool is_next_to_points = position == last_place_with_points + 1;
    if (laps < 4) {
        // P11 has no points to lose, so he attacks here even when may_attack says no, unless the
        // flag brings him the place.
        if (may_attack(tick, rivals) || (is_next_to_points && !wins_place_at_flag(tick))) return Aim::attack;
        const auto& behind = tick.place.behind;
        const bool is_pressed = behind && behind->gap < under_attack_s;
        if (!is_pressed && catches_next(tick, rivals) && !wins_place_at_flag(tick)) return Aim::attack;
        // P5 with nobody within 0.5 s protects; the same place under pressure, or P14 with nothing
        // to gain, is careful.
        return !has_points || is_pressed ? Aim::careful : Aim::protect;
    }
    // With 4 or 5 laps left, a place with points is risked only when may_attack agrees.
    if (laps < 6) return has_points && !may_attack(tick, rivals) ? Aim::careful : Aim::attack;
    // P10 and P11 attack before the tyres are weighed; those below spent_tyres have already led to
    // protect.
    if (position == last_place_with_points || is_next_to_points) return Aim::attack;
    return tyres <= fit ? Aim::careful : Aim::attack;
}

bool has_chaser(const Tick& tick, const Rivals& rivals) {
    constexpr float within_reach_s = 5;
    // With nobody behind, the first is infinite and the second false, so there is no chaser.
    return in_hand_at_flag(tick) < within_reach_s || gets_caught(tick, rivals);
}

}
