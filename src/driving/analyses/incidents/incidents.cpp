/*
 * Turns spins, excursions, contacts, damage, repairs, dirt and penalties into spoken lines, at
 * most one per call of judge. observe takes the state the car starts with and clears the queue
 * after a flashback or when incidents do not matter; watch and judge then put lines in waiting_.
 * say_next drops those that are not wanted or over the cap, picks the most pressing and hands it
 * to Lines. The time of the last line is shared, so one kind of news also holds back others.
 */
#include "driving/analyses/incidents/incidents.h"

#include "base/log.h"
#include "coaching/trigger.h"
#include "driving/analyses/incidents/risk.h"
#include "driving/readings/damage.h"
#include "driving/tick/on_the_road.h"
#include "driving/tick/race_moment.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;
using telemetry::Penalty;

namespace {

constexpr int most_lines = 3;

CoachingMessage incident(std::string key, Priority priority, double expiry_s = 6, NamedValues values = {}) {
    return {.key = std::move(key), .values = std::move(values), .priority = priority, .expiry_s = expiry_s};
}

// Those that are no matter of tact
bool is_urgent(const CoachingMessage& line) {
    return line.priority == Priority::critical || line.trigger == Trigger::post_incident_penalty;
}

// ... however much he has heard. The car drives otherwise from now on.
bool is_always_told(const CoachingMessage& line) {
    return is_urgent(line) || line.trigger == Trigger::risk_damage;
}

bool is_past(std::optional<double> time, double seconds, double now) {
    return Cooldown{seconds, time}.is_due(now);
}

float front_damage(const Tick& tick) { return body_damage(tick.frame.car_damage_front, tick.frame); }

std::string reminder_key(Penalty penalty, float seconds) {
    if (penalty == Penalty::drive_through) return "incident.penalty_reminder_drive_through";
    if (penalty == Penalty::stop_and_go) return "incident.penalty_reminder_stop";
    return seconds > 0 ? "incident.penalty_reminder_time" : "incident.penalty_reminder_no_time";
}

// Whether it has become worse than what was told. A repair makes it news again.
bool is_worse(float& told, float damage) {
    told = std::min(told, damage);
    // Measured against what was last told, not the last frame, so damage that grows in small steps
    // is still noticed once it reaches the next level.
    const bool worse = severity(damage) > severity(told);
    if (worse) told = damage;
    return worse;
}

}

bool Incidents::matter(const Tick& tick) { return is_on_the_road(tick) && (tick.race || tick.qualifying); }

void Incidents::observe(const Tick& tick) {
    const bool went_back = tick.frame_tick.events.flashback;  // to before it all
    if (went_back || !matter(tick)) waiting_.clear();
    if (went_back) dirt_lines_left_ = 0;
    // The part above runs on every call, the rest only on the first. A penalty or damage already
    // there becomes the baseline instead of being told as new.
    if (std::exchange(has_begun_, true)) return;
    // What the car brings along is no news.
    std::ignore = penalty_.step(tick.frame);
    is_disqualified_ = tick.frame.penalty == Penalty::disqualification;
    front_damage_ = front_damage(tick);
    suspension_damage_ = suspension_damage(tick.frame);
    repairs_ = tick.frame.repairs;
}

void Incidents::watch(const Tick& tick, Lines&) {
    watch_road(tick);
    if (!spin_.step(tick.frame, tick.now)) return;
    waiting_.push_back(incident("incident.spin", Priority::critical, 5));
    // Set after watch_road, so a spin that comes with an excursion leaves two reminders of dirt,
    // not three.
    dirt_lines_left_ = 2;
    left_road_at_ = tick.now;
}

// Two wheels over a kerb for a moment are no excursion.
void Incidents::watch_road(const Tick& tick) {
    if (!tick.frame.is_off_track) {
        off_since_.reset();
        has_told_road_ = false;
        return;
    }
    if (!off_since_) off_since_ = tick.now;
    if (has_told_road_ || !is_past(off_since_, 0.5, tick.now)) return;
    // Set even when the 30 s since the last line are not over, so an excursion gets one chance of
    // a line and does not bring it up later. The reminders of dirt are armed either way.
    has_told_road_ = true;
    dirt_lines_left_ = 3;
    left_road_at_ = tick.now;
    if (is_past(last_line_at_, 30, tick.now))
        waiting_.push_back(incident("incident.offtrack", Priority::high, 5));
}

void Incidents::judge(const Tick& tick, Lines& lines) {
    look_at_contact(tick);
    look_at_damage(tick);
    look_at_repairs(tick);
    look_at_penalty(tick);
    // Dirt is looked at last and only with an empty queue, so it does not compete with fresh news.
    if (waiting_.empty()) look_at_dirt(tick);
    say_next(tick, lines);
}

void Incidents::look_at_contact(const Tick& tick) {
    constexpr float weakest = 0.5F;
    // The contact is marked as seen before its strength and Risk are checked. One that is passed
    // over here is therefore not told on a later tick when those answers have changed.
    if (!tick.contact || std::exchange(told_contact_, tick.contact->at) == tick.contact->at
        || tick.contact->magnitude <= weakest || Risk::tells_contacts(tick))
        return;
    const float damage = tick.contact->damage;
    waiting_.push_back(damage >= 2   ? incident("incident.contact_severe", Priority::critical, 5)
                       : damage >= 1 ? incident("incident.contact_moderate", Priority::high, 5)
                                     : incident("incident.contact_minor", Priority::medium, 5));
}

void Incidents::look_at_damage(const Tick& tick) {
    const float front = front_damage(tick), suspension = suspension_damage(tick.frame);
    const auto tell = [&](std::string_view what, float damage) {
        waiting_.push_back(
            incident(damage_key(what, damage), severity(damage) == 2 ? Priority::high : Priority::medium));
        waiting_.back().trigger = Trigger::risk_damage;
    };
    // Worked out before the choice below, so that the told level moves on even when the call for a
    // new wing takes its place. Otherwise the same damage would be told again right after it.
    // Worse suspension is only checked when the front has no news; its level is untouched until
    // then, so it is put off and not lost.
    const bool front_is_worse = is_worse(front_damage_, front);
    const bool needs_front_wing = Risk::calls_in_for_front_wing(tick);
    // The exchange stands first so that it runs each time: the call is made when the need arises
    // and not repeated while it lasts.
    if (!std::exchange(needs_front_wing_, needs_front_wing) && needs_front_wing)
        waiting_.push_back(incident("incident.front_wing_box", Priority::critical));
    else if (front_is_worse)
        tell("aero", front);
    else if (is_worse(suspension_damage_, suspension))
        tell("susp", suspension);
}

// Where the game itself knows what the pit crew has to do
void Incidents::look_at_repairs(const Tick& tick) {
    using enum telemetry::Repairs;
    // Relies on the values of Repairs rising with urgency: only a step up is told, while a step
    // down is just remembered.
    if (std::exchange(repairs_, tick.frame.repairs) >= tick.frame.repairs) return;
    waiting_.push_back(tick.frame.repairs == required
                           ? incident("incident.repairs_required", Priority::critical)
                           : incident("incident.repairs_would_help", Priority::medium));
    waiting_.back().trigger = Trigger::risk_damage;
}

void Incidents::look_at_dirt(const Tick& tick) {
    // A minute after the last spin or excursion the remaining reminders lapse.
    if (is_past(left_road_at_, 60, tick.now)) dirt_lines_left_ = 0;
    const float dirt = std::ranges::max(tick.frame.tyre_dirty_level);
    if (!(dirt > 0.3F) || dirt_lines_left_ == 0 || !is_past(last_line_at_, 10, tick.now)) return;
    // After an excursion the lines count down 3, 2, 1. The count drops when a line is queued,
    // whether or not it is then said.
    waiting_.push_back(incident(dirt > 0.7F ? "incident.dirty_very" : "incident.dirty_still",
                                Priority::medium, 4, {{"corners", fmt::format("{}", dirt_lines_left_--)}}));
}

void Incidents::look_at_penalty(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const auto line = [](std::string key, float seconds, Priority priority) {
        return incident(std::move(key), priority, 6, {{"secs", fmt::format("{:.0f}", seconds)}});
    };
    const auto tell = [&](Penalty penalty, float seconds, Priority priority) {
        waiting_.push_back(line(penalty_key(penalty, seconds), seconds, priority));
        waiting_.back().trigger = Trigger::post_incident_penalty;
    };
    // Stepped before any return, so the tracker sees each frame and a later change is measured
    // from the right one.
    const auto added = penalty_.step(frame);
    if (frame.penalty == Penalty::disqualification) {
        if (std::exchange(is_disqualified_, true)) return;  // another flag had hidden the black one
        return tell(frame.penalty, 0, Priority::critical);  // nothing else is said any more
    }
    if (added) {
        // Five seconds given on top of an unserved penalty are told as added time, not as a new
        // penalty of the kind the frame shows.
        const bool comes_on_top = frame.penalties_add_up && *added > 0;  // of what he has to serve
        return tell(comes_on_top ? Penalty::added_time : frame.penalty, *added, Priority::high);
    }
    // A reminder needs an empty queue and a minute without any incident line.
    if (!waiting_.empty() || !frame.owes_penalty() || !is_past(last_line_at_, 60, tick.now)
        || is_behind_safety_car(tick))  // where nobody can serve it
        return;
    const float seconds = penalty_seconds(frame);
    // The first reminder on a lap is marked as a penalty, which takes it past the cap and the
    // pause. Repeats on that lap are ordinary lines and can be dropped.
    const bool is_told_on_this_lap = told_penalty_lap_ == frame.lap_number;
    waiting_.push_back(line(reminder_key(frame.penalty, seconds), seconds,
                            is_told_on_this_lap ? Priority::medium : Priority::high));
    if (!is_told_on_this_lap) waiting_.back().trigger = Trigger::post_incident_penalty;
}

void Incidents::say_next(const Tick& tick, Lines& lines) {
    // What ends his race he hears though he wants no other word about an incident.
    if (!tick.allows(6, "level6_post_incident"))
        std::erase_if(waiting_, [](const auto& line) {
            return line.trigger != Trigger::post_incident_penalty && line.key != "incident.repairs_required";
        });
    if (told_ >= most_lines) std::erase_if(waiting_, [](const auto& line) { return !is_always_told(line); });
    // Takes the smallest priority value, and among equals the line that has waited longest.
    const auto next = std::ranges::min_element(waiting_, {}, &CoachingMessage::priority);
    if (next == waiting_.end()) return;
    CoachingMessage line = std::move(*next);
    waiting_.erase(next);
    // The line has already left the queue, so an ordinary one that falls within the pause is
    // dropped, not put off. Urgent lines neither wait for the pause nor start it.
    if (!is_urgent(line) && !pause_.start_if_due(tick.now)) return;
    // The key is checked too, because repeated reminders carry no penalty trigger.
    const bool is_of_penalty =
        line.trigger == Trigger::post_incident_penalty || line.key.starts_with("incident.penalty_");
    // Words of comfort for a second light contact, but not for what he has to know.
    if (!is_of_penalty && !is_always_told(line) && line.key == last_key_) {
        log_info("[POST_INCIDENT] Dedup: replaced repeated key {} with fallback", line.key);
        line.key = "incident.dedup_fallback";
    }
    // Remembers the key after the swap: three minor contacts in a row give the minor line, the
    // fallback, then the minor line again.
    last_key_ = line.key;
    last_line_at_ = tick.now;
    const bool counts = !is_always_told(line) && !is_of_penalty;
    // The cap and the reminder's lap change only when Lines calls this function, while the last
    // key and time are set at once. The lap is the one on which the line was handed over.
    lines.add(std::move(line), [counts, is_of_penalty, lap = tick.frame.lap_number](Incidents& self) {
        if (counts) self.count_line();
        if (is_of_penalty) self.told_penalty_lap_ = lap;
    });
}

void Incidents::count_line() {
    // Tests for equality, so the log gets this once, even if the count should go past the cap.
    if (++told_ != most_lines) return;
    log_info(
        "[POST_INCIDENT] Session cap reached ({} messages); non-critical incident messages suppressed "
        "for the rest of the session",
        most_lines);
}

}
