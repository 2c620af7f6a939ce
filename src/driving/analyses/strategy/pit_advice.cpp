/*
 * Weighs whether a stop pays while the safety car is out, and answers the smaller questions that
 * this rests on. pit_advice asks first whether a stop has any use, then whether the pit lane is
 * closed, then whether too few laps are left, and only then counts who ahead has stopped. The
 * first answer that fits ends it, so the order of the checks is part of the result. Nothing is
 * kept between calls.
 */
#include "driving/analyses/strategy/pit_advice.h"

#include "base/texts.h"
#include "driving/analyses/incidents/risk.h"
#include "driving/analyses/rivals/aim.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/laps/laps_to_go.h"
#include "driving/readings/damage.h"
#include "driving/readings/tyre_wear.h"
#include "driving/readings/wheel_readings.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace driving {

using telemetry::OpponentData;
using telemetry::PitLaneRule;

namespace {

// At the rate of this stint
bool wears_out_tyres(const Tick& tick) {
    const telemetry::Wheels* wear = tick.frame.tyre_wear.if_told();
    const float stint = tick.laps_driven - static_cast<float>(tick.own_pits.last_stop_lap);
    // Wear so far is stretched over the laps to come: 30 after 10 laps, with 20 to go, makes 30 *
    // (1 + 20 / 10) = 90. A stint under two laps gives no rate to go by.
    return wear && tick.laps_to_go && stint >= 2
           && mean_of_wheels(*wear) * (1 + *tick.laps_to_go / stint) > worn_out_tyre;
}

// Who refuels too early only has to come in once more.
bool spares_later_stop(const Tick& tick) {
    constexpr float due_soon = 3;  // laps: that stop will hardly be cheaper
    const auto by_fuel = fuel_laps(tick), stint = full_stint(tick);
    const bool owes_another = waits_for_stop_window(tick);
    if (!stint || !by_fuel || !tick.laps_to_go) return !owes_another;  // nobody knows
    const float reach = reach_with(by_fuel, tick)->laps;
    const auto stops_for = [&](float laps) { return std::ceil(laps / *stint); };
    // With 30 laps to go and stints of 20, fuel for 8 gives 2 stops either way, so this one costs
    // nothing more. Fuel for 12 leaves 18 laps, which one later stop covers: now would be one too
    // many.
    const float with = stops_for(*tick.laps_to_go), without = stops_for(*tick.laps_to_go - reach);
    if (owes_another) return with <= without && without > 1;  // the one that he owes is for fuel, too
    return reach < due_soon || with <= without;
}

// A flat tyre, or damage that costs more than a stop behind the safety car
bool needs_mending(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    if (frame.repairs == telemetry::Repairs::required || severity(damage_score(frame)) == 2) return true;
    const telemetry::Wheels* pressures = frame.tyre_pressure.if_told();
    return pressures && flat_tyre(*pressures);
}

}

bool waits_for_stop_window(const Tick& tick) {
    const auto window = stop_window_to_come(tick);
    // A window that opens with this lap gives no reason to wait.
    if (!window || window->first_lap <= tick.frame.lap_number) return false;
    const auto reach = reach_with(fuel_laps(tick), tick);
    // Unknown fuel counts as lasting until then.
    return !reach || last_lap_with(tick, reach->laps) >= window->first_lap;
}

// Damage outweighs a window that is still to open. Fuel is asked about apart from the wait,
// because spares_later_stop reckons with it itself.
bool has_use_for_stop(const Tick& tick) {
    const bool is_due_anyway = owes_stop(tick.frame.session) || wears_out_tyres(tick);
    return needs_mending(tick) || (is_due_anyway && !waits_for_stop_window(tick))
           || (needs_service(tick) && spares_later_stop(tick));
}

bool has_to_stop_anyway(const Tick& tick) {
    // mandatory_stop is empty without a known pace, too, and an owed stop then counts as one to
    // wait for.
    const bool waits_for_window = owes_stop(tick.frame.session) && !mandatory_stop(tick);
    return needs_mending(tick) || Risk::calls_in_for_repairs(tick)
           || (has_use_for_stop(tick) && !waits_for_window);
}

// Unknown laps are not too late, so whoever gets true may read the number.
bool is_too_late_for_stop(const Tick& tick) { return tick.laps_to_go && *tick.laps_to_go < 3; }

bool pit_lane_is_closed(const telemetry::TelemetryData& frame, const telemetry::SessionOpponents& standings) {
    const auto rule = frame.session.pit_lane;
    if (rule != PitLaneRule::LeadLapOnly) return rule == PitLaneRule::Closed;
    const auto& cars = standings.opponents;
    const auto leader = std::ranges::find(cars, 1, &OpponentData::race_position);
    // Without a leader in the list, the lane counts as closed to all but the first.
    return standings.player_position != 1 && (leader == cars.end() || frame.lap_number < leader->lap_number);
}

bool has_to_stay_out(const Tick& tick) {
    const auto reach = reach_with(fuel_laps(tick), tick);
    // Unknown fuel keeps him out.
    return pit_lane_is_closed(tick) && !(reach && reach->laps < 1);
}

PitAdvice pit_advice(const Tick& tick) {
    constexpr bool box = true, stay_out = false;
    const auto because = [&](bool stops, std::string_view key, std::int64_t number = 0) {
        return PitAdvice{stops, tick.texts.translate(key, {{"n", std::to_string(number)}})};
    };
    if (!has_use_for_stop(tick)) return because(stay_out, "safetycar.why_no_need");
    const bool has_to_be_served = needs_service(tick) && !needs_no_fuel_stop(tick) && !is_last_lap(tick);
    if (pit_lane_is_closed(tick)) {
        // Here has_to_stay_out is false only with less than a lap of fuel.
        const bool runs_dry = has_to_be_served && runs_dry_before_flag(tick) && !has_to_stay_out(tick);
        return runs_dry ? because(box, "safetycar.why_runs_dry") : because(stay_out, "safetycar.why_closed");
    }
    const bool has_no_choice = needs_mending(tick) || has_to_be_served;
    if (is_too_late_for_stop(tick) && !has_no_choice)
        return because(stay_out, "safetycar.why_few_laps", std::lround(std::ceil(*tick.laps_to_go)));

    // A car whose stops are unknown goes into neither count.
    std::int64_t stopped = 0, yet_to_stop = 0;
    for (const OpponentData& car : tick.standings.opponents) {
        const auto place = tick.place.of(car);
        if (!place || *place >= tick.place.position) continue;
        stopped += car.pit_stops.value_or(0) > 0;
        yet_to_stop += car.pit_stops == 0;
    }
    // One car ahead that has yet to stop is enough, however many have stopped.
    if (yet_to_stop > 0) return because(box, "safetycar.why_ahead_have_not", yet_to_stop);
    if (tick.own_pits.stops == 0 && stopped > 0 && !has_no_choice)
        return because(stay_out, "safetycar.why_track_position", stopped);
    return because(box, "safetycar.why_cheap");
}

float seconds_to_pits(const Tick& tick) {
    const auto length = tick.track.known_length();
    const float entry = tick.own_pits.entry && length ? *tick.own_pits.entry / *length : 1;
    // An entry in the first half of the lap is replaced by the line. With one at 0.9, a pace of
    // 100 s and the car at 0.4, 50 s are left; at 0.95 it is -5.
    const bool is_before_line = entry > 0.5F && entry < 1;
    return ((is_before_line ? entry : 1) - lap_fraction(tick.frame, tick.pace)) * tick.pace.value_or(120);
}

bool can_still_come_in(const Tick& tick) {
    constexpr float to_hear_and_react_s = 10;
    return seconds_to_pits(tick) >= to_hear_and_react_s;
}

std::string way_to_pits(const Tick& tick) {
    const float metres = tick.own_pits.entry ? *tick.own_pits.entry - tick.frame.distance : 0;
    // 449 m is told as 400. Under 50 m, behind the entry or with none known, this rounds below 100
    // and nothing is said.
    const float rounded = std::round(metres / 100) * 100;
    if (rounded < 100 || metres >= 2000) return {};
    return tick.texts.translate("pitctx.entry_in", {{"m", fmt::format("{:.0f}", rounded)}});
}

}
