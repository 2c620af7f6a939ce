/*
 * Tells the driver of a place won or lost that he has not heard of, and otherwise advises him on
 * what to do with the place he has. judge() puts an untold change first and gives no advice while
 * there is one. For advice, strategy_line() gathers the race into a Situation, advice_for() picks
 * a key and priority by place and phase, and the gaps and laps are filled in. rest_ keeps both
 * kinds apart in time, and advised_ stops the same advice from coming twice on a lap for the same
 * place.
 */
#include "driving/analyses/radio/position_strategy.h"

#include "coaching/queue/says.h"
#include "coaching/trigger.h"
#include "driving/analyses/car/tyre_compound.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio.h"
#include "driving/analyses/rivals/aim.h"
#include "driving/analyses/rivals/rivals.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

bool wants_changes(const Tick& tick) { return tick.allows(1, "race_awareness"); }
bool wants_strategy(const Tick& tick) { return tick.allows(5, "level5_position_strategy"); }

// The order of the tests decides: P4 -> P1 is the lead and not the podium, P5 -> P3 is the podium
// and not a double gain, and P3 -> P2 is a single gain, as he was on the podium before.
std::string_view change_key(std::int32_t from, std::int32_t to) {
    if (to > from) return to - from == 1 ? "position.single_loss" : "position.multi_loss";
    if (to == 1) return "position.took_lead";
    if (to <= 3 && from > 3) return "position.podium";
    return from - to == 1 ? "position.single_gain" : "position.multi_gain";
}

struct Advice {
    std::string_view key;
    Priority priority;
};

// The situation in the words of the table below
struct Situation {
    Situation(const Tick& tick, const Radio& radio, const Rivals& rivals);

    std::int32_t position;
    std::optional<float> ahead, behind;  // s
    float in_hand;                       // s, over the car behind
    std::int32_t laps = 0;               // to go, this one among them
    // "Last lap, P5. Bring it home." Whoever is on it has heard that, and has no lap to go.
    bool knows_laps = false;
    bool can_attack = false;
    bool is_chased = false;  // by somebody who can still take his place
    // Has to stay declared before leads_by_stops and is_short_of_fuel: members are initialised in
    // the order of declaration, and both read it.
    bool has_to_stop = false;
    bool leads_by_stops = false;    // that he still owes, and others have made
    bool is_short_of_fuel = false;  // he has been told to save it, and does not save enough yet
    bool has_wrong_tyres = false;
    bool gets_caught = false, catches_next = false;  // before the flag
    bool knows_pace_behind = false;
    enum class Phase : std::uint8_t { early, middle, closing } phase = Phase::middle;
};

bool has_stopped_less_than_others(const Tick& tick) {
    return std::ranges::any_of(tick.standings.opponents, [&](const telemetry::OpponentData& car) {
        return car.pit_stops > tick.own_pits.stops;
    });
}

// The first lap tells nothing of it, and where the game shows no lap times none will.
bool knows_pace_of(const std::optional<Neighbour>& other, const Tick& tick) {
    constexpr std::int32_t first_flying_lap = 2;
    const auto& cars = tick.standings.opponents;
    const auto car =
        std::ranges::find_if(cars, [&](const auto& each) { return other && each.id == other->id; });
    // With nobody there, or no lap time shown, there is nothing to wait for and the answer is yes.
    // A car on lap 2 has only its first lap to show, so its pace counts as known from lap 3.
    return car == cars.end() || !car->last_lap_time_ms || car->lap_number > first_flying_lap;
}

// The driving:: prefix is needed where a member has the name of the function, as the member would
// hide it. Fuel counts as short only if no stop is due.
Situation::Situation(const Tick& tick, const Radio& radio, const Rivals& rivals)
    : position(tick.place.position),
      in_hand(in_hand_at_flag(tick)),
      can_attack(may_attack(tick, rivals) && aim_of(tick, rivals) == Aim::attack),
      is_chased(has_chaser(tick, rivals)),
      has_to_stop(needs_service(tick)),
      leads_by_stops(has_to_stop && has_stopped_less_than_others(tick)),
      is_short_of_fuel(!has_to_stop && runs_dry_before_flag(tick)),
      has_wrong_tyres(driving::has_wrong_tyres(tick.frame)),
      gets_caught(driving::gets_caught(tick, rivals)),
      catches_next(driving::catches_next(tick, rivals)),
      knows_pace_behind(knows_pace_of(tick.place.behind, tick)) {
    constexpr float last_laps = 3;
    if (tick.place.ahead) ahead = tick.place.ahead->gap;
    if (tick.place.behind) behind = tick.place.behind->gap;
    // Without laps_to_go laps stays 0. That makes knows_laps true, and the phase cannot become
    // closing, so the lines for the final laps are not chosen.
    if (tick.laps_to_go) laps = whole_laps(*tick.laps_to_go);
    knows_laps = laps <= 1 || !radio.are_laps_news(laps);
    // Early goes before closing: lap 2 of a race with two laps to go is still early.
    if (tick.frame.lap_number < 3)
        phase = Phase::early;
    else if (tick.laps_to_go && *tick.laps_to_go <= last_laps)
        phase = Phase::closing;
}

constexpr std::string_view plain_attack = "position.points_mid_attack";  // without the laps to go

constexpr float near_behind_s = 1.5F;

std::optional<Advice> leader_advice(const Situation& now) {
    constexpr float safe_s = 5;
    if (!now.behind) return std::nullopt;
    const bool pressed = *now.behind < near_behind_s;
    // Reasons why the lead may not last. They silence only the comfortable lines; with a car
    // closer than 1.5 s he is warned all the same.
    const bool will_lose_it = now.leads_by_stops || now.is_short_of_fuel || now.has_wrong_tyres
                              || now.gets_caught || now.in_hand < near_behind_s
                              || (now.has_to_stop && now.phase == Situation::Phase::closing);
    if (will_lose_it && !pressed) return std::nullopt;
    const auto advice = [&](std::string_view under_pressure, std::string_view comfortable) {
        return Advice{pressed ? under_pressure : comfortable, pressed ? Priority::high : Priority::medium};
    };
    switch (now.phase) {
        case Situation::Phase::early:
            return advice("position.leader_early_pressure", "position.leader_early_comfortable");
        case Situation::Phase::middle:
            // Comfort in mid-race takes more than 5 s in hand at the flag, and a pace behind that
            // is known. With 4 s in hand he hears nothing unless he is pressed.
            if (!pressed && (now.in_hand <= safe_s || !now.knows_pace_behind)) return std::nullopt;
            return advice("position.leader_mid_pressure", "position.leader_mid_comfortable");
        case Situation::Phase::closing:
            if (!now.knows_laps)
                return advice("position.leader_final_pressure", "position.leader_final_comfortable");
            // He knows the laps to go, so the mid-race warning serves here, and comfort is not
            // worth a line.
            return pressed ? std::optional(Advice{"position.leader_mid_pressure", Priority::high})
                           : std::nullopt;
    }
    return std::nullopt;
}

std::optional<Advice> podium_advice(const Situation& now) {
    const auto advice = [](std::string_view key) { return Advice{key, Priority::high}; };
    if (!now.ahead) return std::nullopt;
    if (now.phase == Situation::Phase::middle)
        return now.can_attack ? std::optional(advice("position.podium_mid_attack")) : std::nullopt;
    // Attack goes before defence: who can pass the car ahead is sent forward even with another one
    // close behind.
    if (now.can_attack) return advice(now.knows_laps ? plain_attack : "position.podium_final_attack");
    if (!now.behind || now.has_to_stop || now.laps <= 1) return std::nullopt;
    if (*now.behind < near_behind_s) return advice("position.podium_final_defend");
    // Calling the place secure needs each of these to be false; a single one would contradict it.
    if (now.knows_laps || now.has_wrong_tyres || now.is_chased || now.is_short_of_fuel || now.catches_next)
        return std::nullopt;
    return advice("position.podium_final_secure");
}

std::optional<Advice> points_advice(const Situation& now) {
    const auto advice = [](std::string_view key) { return Advice{key, Priority::medium}; };
    if (!now.ahead) return std::nullopt;
    // Without an attack, only holding the place is left. That needs a chaser who is not expected
    // to get by, no stop to make, no car ahead that he will catch, and laps to go that are news.
    if (!now.can_attack
        && (now.has_to_stop || now.knows_laps || !now.is_chased || now.in_hand < 0 || now.catches_next))
        return std::nullopt;
    if (now.phase == Situation::Phase::closing && !now.knows_laps)
        return advice(now.can_attack ? "position.points_final_attack" : "position.points_final_hold");
    // In mid-race holding is no advice, so only an attack is left. The closing laps get here too
    // once he knows how many there are.
    return now.can_attack ? std::optional(advice("position.points_mid_attack")) : std::nullopt;
}

std::optional<Advice> advice_for(const Situation& now) {
    constexpr std::int32_t last_podium_fighter = 4;
    // The leader comes before the test for the early phase, because he alone has lines for it.
    if (now.position == 1) return leader_advice(now);
    if (now.phase == Situation::Phase::early) return std::nullopt;
    // P4 belongs here because the car ahead of it holds the last podium place.
    if (now.position <= last_podium_fighter) return podium_advice(now);
    if (now.position <= last_place_with_points) return points_advice(now);
    if (now.phase == Situation::Phase::closing && now.can_attack)
        return Advice{now.knows_laps ? plain_attack : "position.midfield_attack", Priority::low};
    return std::nullopt;
}

std::optional<Remark> strategy_line(const Tick& tick, const Radio& radio, const Rivals& rivals) {
    constexpr float too_late = 0.3F;  // laps, to win a place
    if ((tick.laps_to_go && *tick.laps_to_go < too_late) || nears_last_lap_or_flag(tick)) return std::nullopt;
    const Situation now(tick, radio, rivals);
    const auto advice = advice_for(now);
    if (!advice) return std::nullopt;
    const auto ahead = gap_phrase(now.ahead.value_or(0)), behind = gap_phrase(now.behind.value_or(0));
    // The leader's gap is the one behind him, everybody else's the one ahead. It decides whether
    // there is a line at all.
    const auto gap = now.position == 1 ? behind : ahead;
    if (!gap) return std::nullopt;  // side by side
    return Remark({.key = std::string(advice->key),
                   .values = {{"pos", now.position},
                              {"p1", std::to_string(now.position - 1)},
                              {"laps", now.laps},
                              {"unit", now.laps == 1 ? "lap" : "laps"},
                              {"gap", *gap},
                              {"ahead", ahead},
                              {"behind", behind.value_or(Figure::rounded(0.1F, 1))},
                              {"hint", ""}},
                   .priority = advice->priority},
                  tells(advice->key, coaching::Fact::laps_to_go) ? Radio::laps_told(now.laps) : WhenHeard());
}

// Both differences are filled in whatever the direction: P6 -> P4 gives gained 2 and lost -2, and
// the key says which one is meant. Places 1 to 3 get high priority, after a loss as well.
CoachingMessage announcement(const PlaceChange& change, const Tick& tick) {
    const auto [from, to, cause] = change;
    const std::string_view key = change_key(from, to);
    return {
        .key = std::string(key),
        .values = {{"pos", to}, {"gained", std::to_string(from - to)}, {"lost", std::to_string(to - from)}},
        .priority = to < 4 ? Priority::high : Priority::medium,
        .trigger = coaching::Trigger::position_change,
        .category = wants_changes(tick) ? "race_awareness:position" : "",
        .fingerprint = coaching::fingerprint(fmt::format("{}:{}", key, to))};
}

}

bool PositionStrategy::is_on(const Tick& tick) {
    // On the lap out of the pits, too, so that the places that a stop has cost are no news later.
    return is_place_worth_a_word(tick) && (wants_changes(tick) || wants_strategy(tick));
}

void PositionStrategy::judge(const Tick& tick, Lines& lines, Analyses& all) {
    const Radio& radio = all.get<Radio>();
    const KnownPlace& place = radio.place();
    // The rest starts once the announced place has become the known one, not when the line was
    // added, since a line may wait before it is heard.
    if (announced_ > 0 && place.place() == announced_) {
        announced_ = 0;
        rest_.start(tick.now);
    }
    if (!rest_.is_due(tick.now)) return;
    const bool is_first_lap = tick.frame.lap_number <= 1;
    if (const auto& change = place.untold()) {
        if (is_first_lap && Radio::calls_places(tick)) return;  // there it is just doing so
        // untold() offers the same change tick after tick, so this cooldown keeps it from being
        // added each time. Advice is held back in the meantime.
        if (!announcement_.start_if_due(tick.now)) return;
        announced_ = change->to;
        return lines.add(announcement(*change, tick), Radio::place_told(change->to));
    }
    constexpr double settled_s = 7;
    // Advice rests on the place, so the one shown has to be the one he knows, held for 7 s and not
    // just heard.
    if (is_first_lap || tick.place.position != place.place() || tick.place_held_s < settled_s
        || place.is_fresh(tick.now) || !wants_strategy(tick) || !may_overtake(tick)
        || tick.frame.owes_penalty())
        return;
    auto line = strategy_line(tick, radio, all.get<Rivals>());
    if (!line) return;
    const std::string& key = line->line.key;
    if (std::exchange(lap_, tick.frame.lap_number) != tick.frame.lap_number) advised_.clear();
    // Only the end of the key counts: "position.points_mid_attack" and
    // "position.points_final_attack" are both "attack", so at P7 he hears one of them on a lap. At
    // P6 it may come again.
    if (!advised_.emplace(key.substr(key.rfind('_') + 1), place.place()).second) return;
    // Here the rest starts as soon as the line is added. key refers into the line, so it must not
    // be used after the move below.
    rest_.start(tick.now);
    lines.add(std::move(*line));
}

}
