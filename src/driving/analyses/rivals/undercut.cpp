/*
 * Suggests when to stop for tyres in relation to the cars just ahead. judge drops races in which a
 * stop makes no sense, gathers the numbers in a Race and asks about_stopping_rival first;
 * about_stopping_first gets its turn only if that finds nothing. Each returns a Remark whose
 * callback records what was told and starts the cooldown when the line is heard, so a line that is
 * not heard uses up nothing.
 */
#include "driving/analyses/rivals/undercut.h"

#include "driving/analyses/phrases.h"
#include "driving/analyses/rivals/aim.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using telemetry::OpponentData;

namespace {

constexpr float usual_pit_loss_s = 25;

CoachingMessage line(std::string_view what, Priority priority, NamedValues values) {
    return {.key = fmt::format("undercut.{}", what), .values = std::move(values), .priority = priority};
}

bool rules_ask_for_stop(const telemetry::SessionContext& session) {
    return session.missing_mandatory_pits_count().value_or(0) > 0 || has_stop_window(session);
}

// None: the game does not tell, or the car was first seen in mid-race.
std::optional<std::int32_t> stops_of(const OpponentData& car) { return car.pit_stops; }

// Estimates the whole race as time left plus laps driven at the present pace: 900 s left on lap 6
// at 90 s a lap gives 1440 s, which is short. Needs a pace, which judge tests before. Without a
// time left, no race is short.
bool is_short(const Tick& tick) {
    constexpr float shortest_s = 1500;
    const auto left = tick.frame.session.time_remaining_ms;
    return left
           && *left / 1000 + *tick.pace * static_cast<float>(std::max(tick.frame.lap_number, 0)) < shortest_s;
}

// He has a lap to do it before he comes in, and nothing to save until then.
bool may_push_until_stop(const Tick& tick) {
    constexpr float least_laps = 2;  // with less fuel he hears that he has to come in
    const auto stop = tick.coaching_state.driving.get()->next_stop;
    const auto reach = reach_with(fuel_laps(tick), tick);
    // An unknown reach does not forbid pushing; only a known one below two laps does.
    return stop && stop->latest > tick.frame.lap_number && !(reach && reach->laps < least_laps)
           && !has_to_hold_back(tick);
}

}

// What the numbers of this race say.
struct Undercut::Race {
    // Points into the standings of the tick, so a Race must not outlive the call of judge. Null
    // when the car ahead is not in the list.
    const OpponentData* ahead;
    float gap;  // s to it
    bool owes_stop;
    float laps;      // that fresh tyres stay better
    float gain;      // s a lap by them
    float pit_loss;  // s
};

bool Undercut::matters(const Tick& tick) {
    return tick.analysis_enabled && tick.race && tick.frame.lap_number >= 3;
}

void Undercut::judge(const Tick& tick, Lines& lines) {
    const auto& fresh = tick.references.fresh_tyres;
    // Kept once seen, so that the race still counts as one with stops when the session later shows
    // none missing.
    has_stops_ = has_stops_ || rules_ask_for_stop(tick.frame.session);
    const auto has_stopped = [](const OpponentData& car) { return stops_of(car).value_or(0) > 0; };
    // The order matters: pace is tested before is_short reads it, and the test for five laps also
    // proves that laps_to_go has a value for the code below.
    if (!has_stops_ || !may_fight(tick) || !fresh || fresh->seconds_per_lap <= 0 || fresh->laps == 0
        || !tick.pace || tick.laps_to_go.value_or(0) < 5 || is_short(tick) || waits_for_stop_window(tick)
        || (tick.own_pits.stops == 0 && std::ranges::none_of(tick.standings.opponents, has_stopped)))
        return;

    const auto& cars = tick.standings.opponents;
    const auto ahead = std::ranges::find_if(
        cars, [&](const OpponentData& car) { return tick.place.ahead && car.id == tick.place.ahead->id; });
    const auto owed = tick.frame.session.missing_mandatory_pits_count();
    const Race race{.ahead = ahead == cars.end() ? nullptr : &*ahead,
                    .gap = tick.place.ahead ? tick.place.ahead->gap : 0,
                    .owes_stop = owed ? *owed > 0 : tick.own_pits.stops == 0,
                    .laps = std::min(*tick.laps_to_go, static_cast<float>(fresh->laps)),
                    .gain = fresh->seconds_per_lap,
                    .pit_loss = tick.references.pit_loss.value_or(usual_pit_loss_s)};
    Line found = about_stopping_rival(tick, race);
    if (!found) found = about_stopping_first(tick, race);
    if (found) lines.add(std::move(*found));
}

Undercut::Line Undercut::about_stopping_rival(const Tick& tick, const Race& race) {
    // Stands before the early return, so that a stop of his own clears the list even when no line
    // is due.
    if (std::exchange(own_stops_, tick.own_pits.stops) != tick.own_pits.stops) told_in_pits_.clear();
    if (!race.owes_stop || !rival_line_.is_due(tick.now) || !may_push_until_stop(tick)) return std::nullopt;
    for (const OpponentData& car : tick.standings.opponents) {
        // From place 5 a car in place 3 is 2 ahead. A car of unknown place gives 0 and is skipped.
        const std::int32_t ahead = tick.place.position - tick.place.of(car).value_or(tick.place.position);
        // An empty stop count compares as less than any number, so a car whose stops are unknown
        // is skipped, as is one that has not stopped more often than he has.
        if (car.is_on_track() || ahead < 1 || ahead > 2 || told_in_pits_.contains(car.id)
            || stops_of(car) <= tick.own_pits.stops)
            continue;
        return Remark(line("overcut_opportunity", Priority::high, {{"p", tick.place.position - ahead}}),
                      [id = car.id](Undercut& self, const Heard& heard) {
                          self.told_in_pits_.insert(id);
                          self.rival_line_.start(heard.at);
                      });
    }
    return std::nullopt;
}

// Fresh tyres must win more than the gap, before the car ahead has them too.
Undercut::Line Undercut::about_stopping_first(const Tick& tick, const Race& race) const {
    constexpr float closest = 3, longest_wait = 5;  // s, laps
    const telemetry::SessionContext& session = tick.frame.session;
    const bool pours = session.track_grip == 6 || session.rain_intensity >= 4;
    const float stops =
        race.owes_stop ? static_cast<float>(std::max(session.missing_mandatory_pits_count().value_or(1), 1))
                       : 0;
    const auto stint = static_cast<float>(tick.frame.lap_number - tick.own_pits.last_stop_lap);
    // Splits the race so that the present stint and those after the owed stops get equal length.
    // With 20 laps to go, 14 on these tyres and one stop owed: (20 - 14) / 2 = 3, so 17 laps
    // before the stop and 17 after it.
    const float wait = (*tick.laps_to_go - stint * stops) / (stops + 1);
    // An owed stop costs its time anyway, so the pit loss counts only for an extra one. 8 laps at
    // 1.2 s win 9.6 s if it is owed, but lose 15.4 s with a pit loss of 25 s.
    const float won = race.laps * race.gain - (race.owes_stop ? 0 : race.pit_loss);
    // Unequal stop counts rule the car out, and so does an unknown one, since an empty optional
    // equals no number.
    if (!race.ahead || race.gap > closest || pours || wait > longest_wait || won <= race.gap
        || stops_of(*race.ahead) != tick.own_pits.stops || !first_line_.is_due(tick.now))
        return std::nullopt;
    const auto gap = gap_phrase(race.gap);
    // The same car is named again only when the gap has moved by 1 s or more: after 2.8 s, 2.0 s
    // stays silent and 1.7 s does not.
    if (!gap || (target_ == race.ahead->id && std::fabs(race.gap - target_gap_) < 1)) return std::nullopt;
    return Remark(
        line("undercut_opportunity", Priority::high, {{"p", tick.place.position - 1}, {"gap", *gap}}),
        [id = race.ahead->id, gap = race.gap](Undercut& self, const Heard& heard) {
            self.target_ = id;
            self.target_gap_ = gap;
            self.first_line_.start(heard.at);
        });
}

}
