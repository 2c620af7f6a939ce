/*
 * Offers at most one radio call a tick, in a fixed order: the final lap, a changed place, a
 * message of the pit wall, the gaps. judge first clears up what was heard and follows the crossing
 * of the line, then find_call takes the first method that has something to say. An offered line
 * may go unheard, so callbacks note what counts as told once the driver has heard it. All four
 * kinds start pause_, but only the gaps and the less urgent pit wall messages wait for it.
 */
#include "driving/analyses/radio/radio.h"

#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

CoachingMessage gap_line(std::string key, NamedValues values) {
    return {.key = std::move(key),
            .values = std::move(values),
            .priority = Priority::low,
            .expiry_s = 6,
            .trigger = Trigger::radio_gap};
}

// The cause is tested first, so a place that came from a rival's stop is not called a gain. When
// from is 0 there is no earlier place to compare with, and the line just states the new one.
std::string_view key_of(const PlaceChange& news, bool is_late) {
    using enum PlaceChange::Cause;
    if (news.cause == rival_stop) return "radio.position_rival_pitted";
    if (news.cause == first_corners) return "radio.position_now";
    if (news.from == 0) return is_late ? "radio.position_now" : "radio.position_after_stop";
    return news.is_gain() ? "radio.position_gained" : "radio.position_lost";
}

}

bool Radio::calls_places(const Tick& tick) {
    // An unknown number of cars counts as no, and a car on its own has no place worth calling.
    const std::int32_t* cars = tick.standings.total_cars.if_told();
    return cars && *cars >= 2 && tick.allows(6, "level6_comms");
}

bool Radio::is_on(const Tick& tick) {
    // On the lap out of the pits, too: it may be the last one.
    return is_place_worth_a_word(tick) && (tick.allows(1, "race_awareness") || calls_places(tick));
}

void Radio::judge(const Tick& tick, Lines& lines) {
    constexpr double settled_s = 2;
    // The callback of pit_wall_call gets no tick and cannot reach the queue, so the message that
    // was heard is taken out here. This has to come before find_call, or the same message could be
    // offered again.
    if (const auto told = std::exchange(told_call_, std::nullopt)) tick.radio_calls.told(*told);
    if (std::exchange(lap_, tick.frame.lap_number) != tick.frame.lap_number) crossed_at_ = tick.now;
    const bool has_settled = crossed_at_ && tick.now - *crossed_at_ >= settled_s;
    // Cleared before find_call, because gap_call says nothing while it is set.
    if (has_settled) crossed_at_.reset();
    auto call = find_call(tick);
    // Renewed only after find_call: gap_call may speak in this very tick, and trend_phrase still
    // needs the gap from the lap before. The other way round, the change would be 0.
    if (has_settled) car_ahead_ = tick.place.ahead;
    if (call) lines.add(std::move(*call));
}

// A line that others had made needless may not have told the laps.
WhenHeard Radio::laps_told(std::int32_t laps) {
    return [laps](Radio& self, const Heard& heard) {
        if (!heard.in_other_words) self.told_laps_ = laps;
    };
}

WhenHeard Radio::place_told(std::int32_t place) {
    return [place](Radio& self, const Heard& heard) {
        if (!heard.in_other_words) self.place_.heard(place, heard.at);
    };
}

Radio::Line Radio::find_call(const Tick& tick) {
    if (tick.place.position < 1) return std::nullopt;
    if (auto call = final_lap(tick)) return call;
    // The final lap is asked before this test because it has a coaching level of its own and can
    // be told to a driver who gets no calls of places.
    if (!calls_places(tick) || place_.is_place_old() || is_as_good_as_home(tick)) return std::nullopt;
    if (auto call = place_call(tick)) return call;
    if (auto call = pit_wall_call(tick)) return call;
    return pause_.is_due(tick.now) && !place_.is_coming_out() ? gap_call(tick) : std::nullopt;
}

// Once, as soon as it begins, or as the time runs out on it. Others may be speaking just then; a minute later
// the driver knows.
Radio::Line Radio::final_lap(const Tick& tick) {
    constexpr double news_for_s = 40;
    const telemetry::SessionContext& session = tick.frame.session;
    const std::int32_t lap = tick.frame.lap_number;
    // An empty optional is not above 0 either, so an unknown number of laps and a 0 both mean a
    // race by time.
    const bool is_by_time = !(session.total_race_laps > 0) && tick.is_time_up;
    // Who is lapped has a lap less; at the line itself that is not sure yet.
    const bool is_lapped_home = lap < session.total_race_laps && tick.laps_to_go <= 0.95F && tick.laps_to_go;
    // In a race of 20 laps, lap 20 is the last one unless laps_to_go is 0; an unknown laps_to_go
    // passes, as an empty optional differs from 0. A lapped driver in lap 19 is on his last with
    // 0.9 laps to go, but not yet with 1.0.
    const bool is_last = is_by_time
                             ? tick.laps_to_go > 0.0F && tick.laps_to_go <= 1.0F && !tick.may_last_longer
                             : (lap == session.total_race_laps || (is_lapped_home && !tick.may_last_longer))
                                   && tick.laps_to_go != 0.0F;
    if (!is_last) final_lap_since_.reset();
    // final_lap_ keeps a lap that was told from being told again, and final_lap_told_ does the
    // same for 45 s if the lap number moves on just afterwards.
    if (!is_last || is_as_good_as_home(tick) || lap <= final_lap_ || !final_lap_told_.is_due(tick.now)
        || !tick.allows(1, "race_awareness"))
        return std::nullopt;
    if (!final_lap_since_) final_lap_since_ = tick.now;
    // Until it is heard, the line is offered again every 3 s at the soonest, and given up 40 s
    // after the lap was first seen to be the last.
    if (tick.now - *final_lap_since_ > news_for_s || !final_lap_line_.start_if_due(tick.now))
        return std::nullopt;
    pause_.start(tick.now);
    CoachingMessage call{.key = "radio.final_lap_alone",
                         .priority = Priority::critical,
                         .expiry_s = 7,
                         .trigger = Trigger::radio_finallap,
                         .category = "race_awareness:final_lap"};
    std::optional<std::int32_t> place;  // else it comes later
    // With an old place the line goes out without a number, and place_ is not told that the driver
    // knows it.
    if (!place_.is_place_old()) {
        place = tick.place.position;
        call.key = "radio.final_lap";
        call.values = {{"pos", *place}};
    }
    return Remark(std::move(call), [lap, place](Radio& self, const Heard& heard) {
        self.final_lap_ = lap;
        self.final_lap_told_.start(heard.at);
        if (place) self.place_.heard(*place, heard.at);
    });
}

Radio::Line Radio::place_call(const Tick& tick) {
    // Nothing is marked as told here: place_told does so once the driver has heard the line, and
    // not when it was covered in other words.
    const auto& news = place_.news();
    if (!news) return std::nullopt;
    pause_.start(tick.now);
    return Remark(place_line(tick, key_of(*news, place_.was_place_old()), news->to), place_told(news->to));
}

CoachingMessage Radio::place_line(const Tick& tick, std::string_view key, std::int32_t place) {
    return {.key = std::string(key),
            .values = {{"pos", place},
                       // Where several classes race, his screen shows another place.
                       {"class",
                        tick.place.car_class.empty() ? "" : tick.texts.translate("racefinish.in_class")}},
            // Before whatever there is to say of the gaps: behind that it would be old.
            .priority = Priority::high,
            .expiry_s = 6,
            .trigger = Trigger::radio_position,
            .fingerprint = coaching::fingerprint(fmt::format("{}:{}", key, place))};
}

// Urgent ones do not wait for the pause to end.
Radio::Line Radio::pit_wall_call(const Tick& tick) {
    const bool is_free = pause_.is_due(tick.now);
    // Drops what is too old and stamps what is new before next chooses, so the chosen message has
    // its since.
    tick.radio_calls.step(tick.now);
    if (is_last_lap(tick)) tick.radio_calls.forget("pitcall");
    const RadioCall* next = tick.radio_calls.next();
    // A smaller value is more urgent, so during the pause only high and above get through. The
    // cooldown is asked last, because asking starts it: it must not start for a message that is
    // held back.
    if (!next || (!is_free && next->priority > Priority::high) || !pit_wall_line_.start_if_due(tick.now))
        return std::nullopt;
    CoachingMessage call{.key = next->key,
                         .values = next->values,
                         .priority = next->priority,
                         .expiry_s = is_free ? 7.0 : 8.0};
    // The engineer has just spoken of the stop. A little later the call comes before his other news.
    constexpr double breath_s = 20;
    // A pit call stamped at 100 s gets the trigger from 120 s on.
    if (next->kind == "pitcall" && tick.now - next->since.value_or(tick.now) >= breath_s)
        call.trigger = Trigger::pit_call;
    // Captures a copy, as the entry behind next may have left the queue by the time the line is
    // heard. RadioCalls::told compares key, values and priority, so the changed trigger does not
    // keep it from finding the entry.
    return Remark(call, [call](Radio& self, const Heard& heard) {
        self.told_call_ = call;
        self.pause_.start(heard.at);
    });
}

// How the gap to the same car has changed since it last crossed the line.
std::string Radio::trend_phrase(const Tick& tick) const {
    constexpr float steady_s = 0.3F;
    // Reads the car ahead without a test of its own: gaps calls this only when it has a gap ahead.
    // Another car than at the line gives no trend.
    if (!car_ahead_ || car_ahead_->id != tick.place.ahead->id) return {};
    // 2.0 s at the line and 2.5 s now is +0.5, so opening; 1.8 s now is within steady_s and gives
    // an empty text.
    const float change = tick.place.ahead->gap - car_ahead_->gap;
    if (std::fabs(change) <= steady_s) return {};
    return " " + tick.texts.translate(change > 0 ? "radio.gap_opening" : "radio.gap_closing");
}

Radio::Line Radio::gap_call(const Tick& tick) {
    constexpr std::int32_t laps_between = 5;
    // With gap_lap_ at 0 the first gaps come in lap 6; once told there, the next come in lap 12.
    if (crossed_at_ || tick.frame.lap_number <= gap_lap_ + laps_between || is_behind_safety_car(tick))
        return std::nullopt;
    Line call = gaps(tick);
    if (!call) return std::nullopt;
    // Only a heard call moves gap_lap_, while the pause starts with the offer: an unheard one can
    // come again after the pause, without waiting for five more laps.
    call->then = [lap = tick.frame.lap_number](Radio& self) { self.gap_lap_ = lap; };
    pause_.start(tick.now);
    return call;
}

// None: there is nothing true to say just now.
Radio::Line Radio::gaps(const Tick& tick) const {
    constexpr float battle_s = 5;
    const RacePlace& place = tick.place;
    const NamedValue pos{"pos", place.position};
    const auto ahead = place.ahead ? round_gap_phrase(place.ahead->gap) : std::nullopt;
    const auto behind = place.behind ? round_gap_phrase(place.behind->gap) : std::nullopt;
    if (place.position == 1 && behind) return gap_line("radio.gap_leader_behind", {{"gap", *behind}});
    if (!ahead) {
        if (const auto next = place.next_behind ? round_gap_phrase(place.next_behind->gap) : std::nullopt)
            return gap_line("radio.gap_behind", {pos, {"gap", *next}});
        // A missing gap does not prove an empty road. Only is_alone allows the line that nobody is
        // near.
        if (!place.is_alone) return std::nullopt;
        return place.position == 1 ? gap_line("radio.gap_leader", {}) : gap_line("radio.gap_solo", {pos});
    }
    const NamedValue trend{"trend", trend_phrase(tick)};
    // A car behind within 5 s brings both gaps into the line, however large the one ahead is.
    if (behind && place.behind->gap < battle_s)
        return gap_line("radio.gap_battle", {pos, {"ahead", *ahead}, {"behind", *behind}, trend});
    return gap_line("radio.gap_ahead", {pos, {"gap", *ahead}, trend});
}

}
