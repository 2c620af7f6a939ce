/*
 * Decides whether the driver hears that the place ahead is worth a risk or that the one held needs
 * care, and queues one line at most per call. judge packs the tick into a Situation, takes the Aim
 * from aim_of and lets key_for choose the wording; further checks then decide whether that wording
 * may go out, with a tyre line as the fallback. matters has to hold first, since judge reads
 * laps_to_go without testing it. last_ and the cooldowns carry over between calls and keep an
 * unchanged aim from being repeated.
 */
#include "driving/analyses/rivals/track_position.h"

#include "base/row_for.h"
#include "coaching/queue/says.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio.h"
#include "driving/analyses/rivals/aim.h"
#include "driving/analyses/rivals/rivals.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::Fact;
using coaching::Priority;

namespace {

constexpr std::int32_t last_podium = 3, last_points = last_place_with_points;
constexpr float tired = 0.75F;  // tyres

// Who is about to be lapped has no place to fight for just now.
bool is_being_lapped(const Tick& tick) {
    // A blue flag is enough by itself. Without one, the leader must have a gap strictly between
    // -30 and 0 s: -12 counts, 4 and -30 do not.
    return tick.frame.session.flag_status == telemetry::flag_status::blue
           || std::ranges::any_of(tick.standings.opponents, [](const telemetry::OpponentData& car) {
                  return car.race_position == 1 && car.laps_behind_leader == 0
                         && car.gap_to_player_seconds > -30.0F && car.gap_to_player_seconds < 0.0F;
              });
}

}

// Filled once per judgement, so that key_for works from these values alone. An empty gap means
// that there is no neighbour on that side.
struct TrackPosition::Situation {
    std::int32_t position, laps;
    std::optional<float> ahead, behind;  // s
    float in_hand;                       // s, over the car behind
    float tyres;
    bool gets_caught;
};

bool TrackPosition::matters(const Tick& tick) {
    return tick.analysis_enabled && may_fight(tick) && tick.laps_to_go && !is_last_lap(tick)
           && tick.place.position > 1 && !is_being_lapped(tick);
}

void TrackPosition::judge(const Tick& tick, Lines& lines, Analyses& all) {
    constexpr double news_s = 10;  // first he hears that he has won or lost the place
    if (!rest_.is_due(tick.now) || tick.place_held_s < news_s || all.get<Radio>().place().is_fresh(tick.now))
        return;
    const auto gap_to = [](const std::optional<Neighbour>& car) {
        return car ? std::optional(car->gap) : std::nullopt;
    };
    const Rivals& rivals = all.get<Rivals>();
    const Situation now{.position = tick.place.position,
                        .laps = whole_laps(*tick.laps_to_go),
                        .ahead = gap_to(tick.place.ahead),
                        .behind = gap_to(tick.place.behind),
                        .in_hand = in_hand_at_flag(tick),
                        .tyres = tyre_fitness(tick),
                        .gets_caught = gets_caught(tick, rivals)};
    if (!now.ahead && !now.behind) return;  // nobody to fight
    if (now.laps <= 1) return;              // the radio tells the last one
    constexpr float in_sight_s = 5;
    const Aim aim = aim_of(tick, rivals);
    const bool tyres_are_done = now.tyres < spent_tyres;
    const std::string_view opinion = key_for(aim, now);
    Radio& radio = all.get<Radio>();
    const bool has_to_hold = aim == Aim::protect && !tyres_are_done;
    // Last in the field, or with less than nothing in hand at the flag, there is no place to
    // defend. Holding on good tyres with no chaser counts the same.
    const bool has_nothing_to_lose = tick.place.position == tick.place.field || in_hand_at_flag(tick) < 0
                                     || (has_to_hold && !has_chaser(tick, rivals));
    // "Only attack if it's safe."
    const bool is_about_attack =
        aim == Aim::attack || opinion == "trackpos.marginal_points" || opinion == "trackpos.marginal_general";
    const bool can_reach = now.ahead && *now.ahead < in_sight_s && !is_out_of_reach(tick, rivals);
    // An attack 7 s behind the next car is pointless, as only a gap below 5 s is in sight. The
    // careful and protect lines fall away when there is nothing to lose.
    const bool is_pointless = (is_about_attack && !can_reach) || (aim != Aim::attack && has_nothing_to_lose);
    const bool has_to_wait =
        is_pointless
        || (tells(opinion, Fact::laps_to_go) && (tick.end_is_guessed || !radio.are_laps_news(now.laps)));
    std::string_view key;
    Priority priority = Priority::medium;
    // start_if_due stands last because it starts the 180 s rest of this aim: an unchanged or
    // waiting aim must not use it up.
    if (aim != last_ && !has_to_wait && row_for(aims_, aim).start_if_due(tick.now)) {
        key = opinion;
        if (aim == Aim::careful) priority = Priority::low;
    } else if (tyres_are_done && now.behind < 1.5F && now.behind) {
        // An empty optional compares as less than any number, so the second test of the gap is
        // what keeps a missing car from counting as close.
        key = "trackpos.tire_yield";
    } else if (tyres_are_done && now.ahead < 2.0F && now.ahead) {
        key = "trackpos.tire_manage";
        priority = Priority::low;
    }
    // While the line has to wait, the old aim stays, so the new one still counts as a change once
    // the wait is over.
    if (!has_to_wait) last_ = aim;
    const bool is_about_ahead = aim == Aim::attack || key == "trackpos.tire_manage";
    const auto gap = gap_phrase((is_about_ahead ? now.ahead : now.behind).value_or(0));
    // Leaving here costs no rest, as rest_ starts below. Only keys with "gap" in them or starting
    // with "trackpos.tire" need the phrase; "trackpos.marginal_tires" goes out without it.
    if (key.empty() || (!gap && (key.find("gap") != key.npos || key.starts_with("trackpos.tire")))) return;
    rest_.start(tick.now);
    lines.add({.key = std::string(key),
               .values = {{"pos", now.position},
                          {"target", std::to_string(now.position - 1)},
                          {"pm1", std::to_string(last_points)},
                          {"laps", now.laps},
                          {"word", now.laps == 1 ? "lap" : "laps"},
                          {"gap", gap}},
               .priority = priority,
               .expiry_s = 8},
              tells(key, Fact::laps_to_go) ? Radio::laps_told(now.laps) : WhenHeard());
}

// The first case that fits wins, so the order within each aim ranks the reasons: points and podium
// come before tyres, and tyres before gaps.
std::string_view TrackPosition::key_for(Aim aim, const Situation& now) {
    const bool has_points = now.position <= last_points, has_podium = now.position <= last_podium;
    switch (aim) {
        case Aim::attack:
            if (now.position == last_points + 1) return "trackpos.worth_points";
            if (has_podium) return "trackpos.worth_podium";
            if (!now.ahead) return "trackpos.worth_general";
            // 0.8 s is close, 1.0 s is already a chase.
            return *now.ahead < 1 ? "trackpos.worth_gap_close" : "trackpos.worth_gap_chase";
        case Aim::careful:
            if (now.laps < 6 && has_points) return "trackpos.marginal_points";
            if (now.tyres < tired) return "trackpos.marginal_tires";
            if (!now.behind) return "trackpos.marginal_general";
            return *now.behind < 1 ? "trackpos.marginal_gap_behind_close"
                                   : "trackpos.marginal_gap_behind_manage";
        case Aim::protect:
            // judge has returned at one lap, so this means two or three to go.
            if (now.laps < 4 && has_points)
                return has_podium ? "trackpos.protect_podium" : "trackpos.protect_points";
            if (now.tyres < spent_tyres) return "trackpos.protect_tires";
            // Must come before the lines on the margin: who gets caught should not hear that the
            // gap is comfortable.
            if (!now.behind || now.gets_caught) return "trackpos.protect_general";
            return now.in_hand > 3 ? "trackpos.protect_gap_comfortable" : "trackpos.protect_consistency";
    }
    return {};
}

}
