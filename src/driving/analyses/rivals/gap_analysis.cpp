#include "driving/analyses/rivals/gap_analysis.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"

#include <string_view>
#include <utility>

namespace driving {

using coaching::Priority;
using Trend = GapHistory::Trend;

struct GapAnalysis::Call {
    std::string_view key, category, reason;
};

namespace {

constexpr float in_tow_s = 2, very_close_s = 1;

// Every driver hears what changes; who just stays near, only those who want to know more.
bool wants_changes(const Tick& tick) { return tick.allows(1, "race_awareness"); }
bool wants_more(const Tick& tick) { return tick.allows(5, "level5_gap_analysis"); }

void log_change(std::string_view who, std::string_view name, const GapHistory& history,
                const std::optional<Neighbour>& now) {
    if (const auto before = history.car(); before && now && now->id != *before)
        log_info("[GAP] {} changed ({} -> {}), restarting {} history", who, *before, now->id, name);
}

}

bool GapAnalysis::is_on(const Tick& tick) {
    return may_fight(tick) && (wants_changes(tick) || wants_more(tick));
}

void GapAnalysis::judge(const Tick& tick, Lines& lines, Analyses& all) {
    follow(tick);
    if (all.get<Radio>().place().is_about_to_hear(tick)) return;
    const auto unless_told = [&](const Call* call, const Neighbour& car, const std::optional<Told>& told) {
        return call && told && !is_news(*call, car, *told, tick.now) ? nullptr : call;
    };
    const auto say = [&](const Call* call, float gap, Cooldown& rest, bool is_near = true) {
        const auto phrase = gap_phrase(gap);
        if (!call || !phrase) return false;
        rest.start(tick.now);
        lines.add({.key = std::string(call->key),
                   .values = {{"gap", *phrase}},
                   .priority = !is_near             ? Priority::low
                               : gap < very_close_s ? Priority::high
                                                    : Priority::medium,
                   .category = std::string(call->category),
                   .reason = tick.texts.translate(call->reason)});
        return true;
    };
    const auto& [ahead_car, behind_car, leader_car] =
        std::tie(tick.place.ahead, tick.place.behind, tick.place.leader);
    if (behind_car && behind_line_.is_due(tick.now)
        && say(unless_told(behind(tick), *behind_car, told_behind_), behind_car->gap, behind_line_)) {
        told_behind_ = {behind_car->id, tick.now, behind_car->gap};
        return;
    }
    if (ahead_car && ahead_line_.is_due(tick.now)
        && say(unless_told(ahead(tick), *ahead_car, told_ahead_), ahead_car->gap, ahead_line_)) {
        told_ahead_ = {ahead_car->id, tick.now, ahead_car->gap};
        lost_tow_at_.reset();
        return;
    }
    if (leader_car && leader_line_.is_due(tick.now)) say(leader(tick), leader_car->gap, leader_line_, false);
}

// That a car is there is none for a while, be it the next one of a pack; that it comes or goes is, when the
// gap is another one than he heard.
bool GapAnalysis::is_news(const Call& call, const Neighbour& car, const Told& told, double now) {
    constexpr double known_for_s = 120, gap_known_for_s = 300;
    constexpr float another_gap_s = 0.5F;
    if (call.category == "gap_analysis") return Cooldown{known_for_s, told.at}.is_due(now);
    const float changed = call.key.ends_with("opening") ? car.gap - told.gap : told.gap - car.gap;
    return told.car != car.id || changed >= another_gap_s || Cooldown{gap_known_for_s, told.at}.is_due(now);
}

void GapAnalysis::follow(const Tick& tick) {
    constexpr double window_s = 30, pause_s = 5;
    const RacePlace& place = tick.place;
    // Out of the pits, and after a standstill, everybody comes nearer until the driver is up to speed.
    const double before = std::exchange(followed_at_, tick.now).value_or(tick.now);
    if (tick.now - before >= pause_s) up_to_speed_.start(tick.now);
    if (!up_to_speed_.is_due(tick.now)) ahead_ = behind_ = leader_ = {};
    log_change("car ahead", "ahead", ahead_, place.ahead);
    log_change("car behind", "behind", behind_, place.behind);
    if (leader_sample_.is_due(tick.now)) log_change("leader", "leader", leader_, place.leader);
    if (place.ahead) {
        const bool was_in_tow = ahead_.latest().value_or(in_tow_s + 1) <= in_tow_s;
        ahead_.follow(*place.ahead, tick.now, window_s);
        if (place.ahead->gap <= in_tow_s || ahead_.span_s() == 0)
            lost_tow_at_.reset();
        else if (was_in_tow)
            lost_tow_at_ = tick.now;
    }
    if (place.behind) behind_.follow(*place.behind, tick.now, window_s);
    if (place.leader && leader_sample_.start_if_due(tick.now))
        leader_.follow(*place.leader, tick.now, tick.pace ? double{*tick.pace} + 10 : window_s);
}

const GapAnalysis::Call* GapAnalysis::behind(const Tick& tick) const {
    static constexpr Call is_there{"gap.behind_very_close", "gap_analysis", "reason.gap.behind"},
        comes{"gap.behind_closing", "race_awareness:gap", "reason.gap.behind"};
    constexpr float near_s = 5, fast = -0.45F;  // s per lap
    const float gap = tick.place.behind->gap;
    if (gap >= near_s) return nullptr;
    if (gap < very_close_s && wants_more(tick)) return &is_there;
    const bool is_closing = behind_.trend(tick.pace) == Trend::closing;
    const bool is_fast = behind_.change_per_lap(tick.pace).value_or(0) <= fast;
    const bool matters = gap < in_tow_s ? is_closing || is_fast : is_closing && is_fast;
    return matters && wants_changes(tick) ? &comes : nullptr;
}

const GapAnalysis::Call* GapAnalysis::ahead(const Tick& tick) const {
    static constexpr Call is_there{"gap.ahead_very_close", "gap_analysis",
                                   "reason.gap.ahead_closing_no_rate"},
        comes{"gap.ahead_closing", "race_awareness:gap", "reason.gap.ahead_closing_no_rate"},
        goes{"gap.ahead_opening", "race_awareness:gap", "reason.gap.ahead_opening"},
        stays{"gap.ahead_stable", "gap_analysis", "reason.gap.ahead_stable"};
    constexpr double tow_matters_s = 60;
    const float gap = tick.place.ahead->gap;
    const auto trend = ahead_.trend(tick.pace);
    if (!trend || (gap > in_tow_s && ahead_.is_steady())) return nullptr;
    switch (*trend) {
        case Trend::closing:
            if (gap < very_close_s && wants_more(tick)) return &is_there;
            return gap < in_tow_s && wants_changes(tick) ? &comes : nullptr;
        case Trend::opening:
            return lost_tow_at_ && tick.now - *lost_tow_at_ <= tow_matters_s && wants_changes(tick) ? &goes
                                                                                                    : nullptr;
        case Trend::stable: return gap < in_tow_s && wants_more(tick) ? &stays : nullptr;
    }
    return nullptr;
}

// By the gap at the same place a lap ago: over a lap it breathes with the corners.
const GapAnalysis::Call* GapAnalysis::leader(const Tick& tick) const {
    static constexpr Call comes{"gap.leader_closing", "gap_analysis", "reason.gap.leader"};
    constexpr float near_s = 10, gained_s = 0.3F;
    if (tick.place.position < 4 || tick.place.leader->gap >= near_s || !tick.pace || !wants_more(tick)
        || leader_.span_s() < double{*tick.pace} + 5)
        return nullptr;
    const auto now = leader_.mean_at(tick.now), before = leader_.mean_at(tick.now - double{*tick.pace});
    return now && before && *before - *now >= gained_s ? &comes : nullptr;
}

}
