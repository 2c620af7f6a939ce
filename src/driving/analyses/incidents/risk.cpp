/*
 * Weighs what a contact, damage, an odd tyre and lost laps may cost, and adds at most one line
 * each for contact, car and track limits per tick. The contact is looked at first, because a tyre
 * line gives way to it, and the car only when its own pause has run out. Damage is measured in
 * seconds of repair and set against the time that it loses until the flag. The static questions
 * rest on the tick alone, so they need no Risk, and the call for repairs shares that sum with the
 * damage line.
 */
#include "driving/analyses/incidents/risk.h"

#include "coaching/trigger.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/rivals/aim.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/readings/damage.h"
#include "driving/readings/game_cars.h"
#include "driving/readings/wheel_readings.h"
#include "driving/reference/references.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

CoachingMessage risk_line(std::string key, NamedValues values, Priority priority) {
    return {.key = std::move(key), .values = std::move(values), .priority = priority, .expiry_s = 8};
}

// One that is far hotter or colder than the rest: a puncture, a dragging brake, a wheel out of line.
std::optional<CoachingMessage> tyre_line(const Tick& tick) {
    constexpr float far = 15;
    const telemetry::Wheels* temperatures = tick.frame.tyre_core_temp.if_told();
    if (!temperatures) return std::nullopt;
    for (std::size_t wheel = 0; wheel < temperatures->size(); ++wheel) {
        // The mean includes the wheel itself, so with three equal wheels the fourth has to be 20
        // degrees away: 80, 80, 80 and 100 give a mean of 85 and a difference of 15.
        const float own = (*temperatures)[wheel], difference = own - mean_of_wheels(*temperatures);
        const auto is_alike = [&](float other) { return std::fabs(other - own) < far; };
        // Two are alike where the front wheels are driven, or on an oval.
        if (std::fabs(difference) < far || std::ranges::count_if(*temperatures, is_alike) > 1) continue;
        return risk_line(difference > 0 ? "risk.tire_hot" : "risk.tire_cold",
                         {{"wheel", wheel_phrase(tick.texts, wheel)},
                          {"deg", fmt::format("{:.0f}", std::trunc(std::fabs(difference)))}},
                         Priority::medium);
    }
    return std::nullopt;
}

constexpr float critical_repair = 60;  // s
// There a repair costs more than the damage does.
bool is_near_flag(const Tick& tick) { return tick.laps_to_go > 0.0F && tick.laps_to_go <= 5.0F; }

// Whether he wins back on the road what he loses in the pits
bool repair_pays(float repair_s, const Tick& tick) {
    // An empty optional fails this comparison too, so with an unknown number of laps to go a
    // repair counts as paying.
    if (!(tick.laps_to_go > 0.0F)) return true;
    const float lost_per_lap_s = repair_s / 12;  // a guess: no game tells it
    const float way_s = mandatory_stop(tick) ? 0 : tick.references.pit_loss.value_or(50);
    if (waits_for_stop_window(tick)) {  // he may soon have it done at the stop that he owes
        const std::int32_t laps = stop_window_to_come(tick)->first_lap - tick.frame.lap_number;
        if (static_cast<float>(laps) * lost_per_lap_s < way_s) return false;
    }
    // A repair of 60 s stands for 5 s lost per lap. With 50 s for the way, 23 laps lose 115 s,
    // more than the 110 s of the stop, and 22 laps do not. A part of a lap counts as a whole one.
    return std::ceil(*tick.laps_to_go) * lost_per_lap_s > repair_s + way_s;
}

}

bool Risk::matters(const Tick& tick) {
    return tick.analysis_enabled && (tick.race || tick.frame.session.is_practice());
}

bool Risk::tells_contacts(const Tick& tick) { return matters(tick) && tick.allows(6, topic); }

bool Risk::leaves_lost_laps(const Tick& tick) {
    return tick.frame.session.is_practice() && tick.allows(6, topic) && tick.allows(2, "level2_track_limits");
}

bool Risk::calls_in_for_repairs(const Tick& tick) {
    if (tick.frame.repairs == telemetry::Repairs::required) return true;
    if (calls_in_for_front_wing(tick)) return true;
    const float repair_s = repair_seconds(tick.frame);
    return cars_of(tick.game).repair_time_is_known && repair_s >= critical_repair
           && repair_pays(repair_s, tick);
}

bool Risk::calls_in_for_front_wing(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const float worst_side = std::max(frame.car_damage_left, frame.car_damage_right);
    return cars_of(tick.game).front_wing_is_changed_with_tyres && tick.race
           && severity(body_damage(worst_side, frame)) == 2 && mandatory_stop(tick);
}

void Risk::judge(const Tick& tick, Lines& lines) {
    const Line contact = contact_line(tick);
    Line car;
    if (car_line_.is_due(tick.now)) {
        car = damage_line(tick);
        if (!car && !contact) car = tyre_line(tick);
        if (car) car_line_.start(tick.now);
    }
    for (const Line& line : {contact, car, track_limits_line(tick)})
        if (line) lines.add(*line);
}

Risk::Line Risk::contact_line(const Tick& tick) {
    // The time of the contact is stored before the pause is asked, so a contact that falls into
    // the pause is dropped and not told late.
    if (!tick.contact || std::exchange(told_contact_, tick.contact->at) == tick.contact->at
        || !contact_line_.start_if_due(tick.now))
        return std::nullopt;
    const float damage = tick.contact->damage;
    if (damage >= 2) return risk_line("risk.impact_severe", {}, Priority::critical);
    if (damage >= 1) return risk_line("risk.impact_moderate", {}, Priority::high);
    return risk_line("risk.impact_minor", {}, Priority::medium);
}

// How long a repair takes is known of few games; of the damage itself, Incidents tells in all.
Risk::Line Risk::damage_line(const Tick& tick) {
    if (!cars_of(tick.game).repair_time_is_known || tick.has_finished()) return std::nullopt;
    const float damage = repair_seconds(tick.frame);
    told_damage_ = std::min(told_damage_, damage);  // it has been repaired
    const bool is_critical = damage >= critical_repair, pays_now = is_critical && repair_pays(damage, tick);
    // After a line about 20 s, 25 s is no news and 26 s is. Once a repair has brought the damage
    // to 0 s, new damage is measured from there. Damage left for later is told again when its
    // repair pays.
    const bool is_news = damage > told_damage_ + 5 || (repairs_later_ && pays_now);
    if (!is_news || damage < damaged_from) return std::nullopt;
    // With a stop before him nobody drives home like this.
    const bool repairs_later = is_critical && !pays_now && needs_service(tick);
    const auto tell = [damage, repairs_later](std::string key, NamedValues values, Priority priority) {
        CoachingMessage line = risk_line(std::move(key), std::move(values), priority);
        line.trigger = coaching::Trigger::risk_damage;
        // A driver who was not told of the damage still has to be.
        return Remark(std::move(line), [damage, repairs_later](Risk& self) {
            self.told_damage_ = damage;
            self.repairs_later_ = repairs_later;
        });
    };
    const NamedValue repair{"repair", fmt::format("{:.0f}", damage)};
    if (damage < 30)
        return is_near_flag(tick) ? std::nullopt  // nobody comes in for that any more
                                  : Line(tell("risk.damage_moderate", {repair}, Priority::low));

    const Priority priority = is_critical ? Priority::high : Priority::medium;
    if (repairs_later) return tell("risk.damage_high_pit", {repair}, priority);
    // Both conditions hold only with a known number of laps to go: repair_pays returns true
    // without one, and is_near_flag asks for more than zero. That is why the optional can be read
    // below.
    if (is_critical ? !pays_now : is_near_flag(tick))
        return tell(is_critical ? "risk.damage_critical_laps" : "risk.damage_high_laps",
                    {{"laps", std::max(whole_laps(*tick.laps_to_go), 1)}}, priority);
    return tell(is_critical ? "risk.damage_critical_pit" : "risk.damage_high_pit", {repair}, priority);
}

Risk::Line Risk::track_limits_line(const Tick& tick) {
    // Before the first tick the lap counts as invalid, so a start in the middle of a spoilt lap is
    // not taken for a lost one.
    const bool was_valid = was_valid_.value_or(false), is_valid = tick.frame.is_valid_lap;
    was_valid_ = is_valid;
    // The count goes up before leaves_lost_laps is asked, so it stays right while this line is
    // held back. A rollback does not count, and the first lost lap passes in silence.
    if (!was_valid || is_valid || tick.frame.lap_invalidated_by_rollback || ++lost_laps_ < 2
        || leaves_lost_laps(tick))
        return std::nullopt;
    return risk_line("risk.track_limits", {{"count", fmt::format("{}", lost_laps_)}}, Priority::high);
}

}
