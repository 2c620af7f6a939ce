/*
 * Weighs in a race what the wrong tires lose per lap against what a change of tires costs, and
 * calls the driver in or tells him to stay out. The judge() step gathers the tick into an Outlook,
 * lets one of two functions decide by the kind of tires that is on, and queues a line. What the
 * driver was told is stored by the callback that goes with that line, and publish() reads it to
 * keep the pit call up while the tires are still wrong. The free functions reuse the same sums for
 * stops that other reasons bring about.
 */
#include "driving/analyses/strategy/weather_strategy.h"

#include "driving/analyses/car/tyre_compound.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::Priority;
using telemetry::Road;
using telemetry::Tyre;

// What the driver will have to cope with until the end of the race.
struct WeatherStrategy::Outlook {
    Road road;
    RainToCome rain;
    float lap_s, stop_s, laps_left;  // `stop_s`: what it costs to change the tires
    // `is_shower` is filled from sits_out_shower(), so it is false when the change of tires costs
    // nothing.
    bool rains, has_wrong_tyres, slicks_pay, wets_pay, is_shower;

    [[nodiscard]] float laps_until(float seconds) const { return seconds / lap_s; }
    // That the tires have to cope with from then on
    [[nodiscard]] float laps_from(float seconds) const {
        // With 10 laps left, laps of 90 s and rain in 450 s, 5 laps remain from then on. Weather
        // that comes after the flag gives 0, not a negative count.
        return std::max(laps_left - laps_until(seconds), 0.0F);
    }
};

namespace {

constexpr float slicks_in_the_wet_s = 8, wets_in_the_dry_s = 3, worn_wets_s = 6;  // lost per lap
// Serves both as the horizon for coming rain and as the shortest dry spell worth slicks when the
// laps to go are unknown.
constexpr float soon_s = 600;
// judge() compares the last key with this one to know that he was called in for a wet road.
// `Decision` only views its key, so keys have to be literals or constants that outlive it.
constexpr std::string_view slicks_on_wet_road = "weather.wet_on_drys_pit_now";

float pit_loss_of(const Tick& tick) { return tick.references.pit_loss.value_or(50); }
// A stop that is due anyway makes the change free, and then a small gain is enough to pay for it.
float tyre_change_of(const Tick& tick) { return has_to_stop_anyway(tick) ? 0 : pit_loss_of(tick); }
float lap_of(const Tick& tick) { return tick.pace.value_or(120); }

// Rain that comes before the flag costs him the next stop, or its last laps on slicks.
bool makes_up_on_slicks(const Tick& tick, float stop_s) {
    if (!tick.laps_to_go) return tick.rain.slicks_for_s >= soon_s;
    // The race may end before the dry spell does, so the shorter of the two counts.
    const float dry_laps = std::min(tick.rain.slicks_for_s / lap_of(tick), *tick.laps_to_go);
    const float in_new_rain_s = (*tick.laps_to_go - dry_laps) * slicks_in_the_wet_s;
    // With 15 laps of 100 s to go and a stop of 50 s, 10 dry laps gain 60 s against 50 + 40 and
    // don't pay; 14 gain 84 s against 50 + 8 and do. New rain is never charged with more than one
    // further stop.
    return dry_laps * worn_wets_s > stop_s + std::min(in_new_rain_s, pit_loss_of(tick));
}

// Light rain that has gone in ten minutes, by the game's forecast: wets would cost him the way back to
// slicks, too. Nobody waits on slicks for a flooded road to dry.
bool is_shower(const telemetry::SessionContext& session) {
    constexpr std::int32_t light = 2;
    return session.rain_intensity && *session.rain_intensity <= light && session.rain_in_10min == 0
           && session.rain_in_30min == 0 && !(session.track_grip > telemetry::wet_track_grip);
}
// At a free change there is nothing to save by waiting, so he takes wets even for a shower.
bool sits_out_shower(const Tick& tick) { return is_shower(tick.frame.session) && tyre_change_of(tick) > 0; }

bool pays_for_laps(float wet_laps, const Tick& tick) {
    // At 50 s for the stop, 6 wet laps lose 48 s and don't pay, 7 lose 56 s and do.
    return wet_laps * slicks_in_the_wet_s > tyre_change_of(tick);
}
// Who is called in is not called off on his way to the pits.
bool pays_from_this_lap(const Tick& tick) {
    // Rounding up keeps the answer steady through a lap: at 6.2 laps to go, 49.6 s would no longer
    // cover a stop of 50 s, but 7 full laps still do.
    return !tick.laps_to_go || pays_for_laps(std::ceil(*tick.laps_to_go), tick);
}

bool slicks_pay(const Tick& tick) { return makes_up_on_slicks(tick, tyre_change_of(tick)); }
bool wets_pay(const Tick& tick) {
    return !sits_out_shower(tick) && (!tick.laps_to_go || pays_for_laps(*tick.laps_to_go, tick));
}

// Stopping now, he would have to stop again for the rules: one lap more on the wrong tires costs less.
bool stop_counts_from_next_lap(const Tick& tick) {
    // The window is read only after waits_for_stop_window() has said yes. One that opens later
    // than the next lap does not hold the stop back.
    return waits_for_stop_window(tick) && stop_window_to_come(tick)->first_lap == tick.frame.lap_number + 1;
}

}

// These two hold the stop back for the window; judge() uses the plain sums instead and turns the
// call into one for the next lap.
bool pays_to_fit_slicks(const Tick& tick) { return slicks_pay(tick) && !stop_counts_from_next_lap(tick); }
bool pays_to_fit_wets(const Tick& tick) { return wets_pay(tick) && !stop_counts_from_next_lap(tick); }

Tyre tyres_to_fit(const Tick& tick) {
    if (!has_wrong_tyres(tick.frame)) return Tyre::unknown;
    if (!tick.frame.on_wet_compound()) return Tyre::wet;
    // He is standing in the pits already, so slicks cost no stop here and only have to beat what
    // new rain would take.
    return makes_up_on_slicks(tick, 0) ? Tyre::dry : Tyre::unknown;
}

std::string pit_call_key(const Tick& tick) {
    switch (tyres_to_fit(tick)) {
        case Tyre::wet: return "radio.pit_call_wets";
        case Tyre::dry: return "radio.pit_call_slicks";
        case Tyre::intermediate:
        case Tyre::unknown: break;
    }
    return "radio.pit_call";
}

bool WeatherStrategy::matters(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    return tick.analysis_enabled && !pit_lane_is_closed(tick)
           && (session.is_raining() || tick.rain.rain_in_s < RainToCome::never
               || tick.frame.on_wet_compound());
}

void WeatherStrategy::judge(const Tick& tick, Lines& lines) {
    const bool on_wets = tick.frame.on_wet_compound();
    // This comes before the early returns below, so that a change of tires is noticed even while
    // no line may be spoken.
    if (std::exchange(on_wets_, on_wets) != on_wets) {
        last_.reset();
        heavy_rain_said_ = drying_said_ = false;
    }
    // The rain that he was called in for is over, and the next one is news.
    if (last_ && last_->key == slicks_on_wet_road && tick.frame.session.road() == Road::dry) {
        // Otherwise the same call at the next rain would equal `last_` and pass for known until a
        // reminder is due.
        last_.reset();
        heavy_rain_said_ = false;
    }
    const Outlook outlook{.road = tick.frame.session.road(),
                          .rain = tick.rain,
                          .lap_s = lap_of(tick),
                          .stop_s = tyre_change_of(tick),
                          .laps_left = tick.laps_to_go.value_or(0),
                          .rains = tick.frame.session.rain() == telemetry::Rain::falls,
                          .has_wrong_tyres = has_wrong_tyres(tick.frame),
                          .slicks_pay = slicks_pay(tick),
                          .wets_pay = wets_pay(tick),
                          .is_shower = sits_out_shower(tick)};
    // An unknown distance was stored as 0 laps, so it ends here as well.
    if (!tick.race || !rest_.is_due(tick.now) || outlook.laps_left < 2) return;
    auto decision = on_wets ? decide_on_wets(outlook) : decide_on_slicks(outlook);
    if (decision && decision->advice == Advice::pit_now && stop_counts_from_next_lap(tick))
        decision = Decision{Advice::pit_next_lap, "voice.stop_opens", tick.frame.lap_number + 1};
    constexpr float worth_a_word = 5;  // laps
    // A call to the pits may be repeated when a reminder is due; other advice is said again only
    // after something else was. It reads `decision`, so the check for an empty one has to come
    // first.
    const auto is_known = [&] {
        return decision == last_ && (decision->advice != Advice::pit_now || !reminders_.is_due(tick));
    };
    if (!decision || is_known() || (decision->advice == Advice::stay_out && outlook.laps_left <= worth_a_word)
        || (decision->advice == Advice::pit_now && !can_still_come_in(tick)))  // he hears it behind the line
        return;
    // The rest begins when the line is queued, but `last_` changes only in the callback. Advice
    // that he never heard is therefore still news after the rest.
    rest_.start(tick.now);
    lines.add(line_of(*decision),
              [decision, stops = tick.own_pits.stops](WeatherStrategy& self, const Heard& heard) {
                  // Only a different decision starts the reminders afresh; a repeated one goes on
                  // counting.
                  if (std::exchange(self.last_, decision) != decision) self.reminders_ = {};
                  self.reminders_.has_heard(heard.at, stops);
                  // The prefix covers both heavy rain keys, so renaming either would let the
                  // warning come again.
                  self.heavy_rain_said_ |= decision->key.starts_with("weather.heavy_rain");
                  self.drying_said_ |= decision->key.starts_with("weather.track_drying");
              });
}

coaching::CoachingMessage WeatherStrategy::line_of(const Decision& decision) {
    coaching::CoachingMessage line{.key = std::string(decision.key)};
    if (decision.advice == Advice::pit_next_lap) {
        // This is the number of a lap, while "laps" below counts how many are left until the stop.
        line.values = {{"lap", decision.laps}};
        line.priority = Priority::high;
    } else if (decision.advice == Advice::pit_soon) {
        line.values = {{"laps", decision.laps}};
        line.priority = Priority::high;
        line.expiry_s = 6;
    } else if (decision.advice == Advice::pit_now) {
        line.priority = Priority::critical;
        line.expiry_s = 8;
    }
    return line;
}

std::optional<WeatherStrategy::Decision> WeatherStrategy::decide_on_slicks(const Outlook& outlook) const {
    const auto cost_from = [&](float seconds) { return outlook.laps_from(seconds) * slicks_in_the_wet_s; };
    const float rain_s = outlook.rain.rain_in_s, heavy_rain_s = outlook.rain.heavy_rain_in_s;
    if (outlook.road == Road::wet && outlook.wets_pay) return Decision{Advice::pit_now, slicks_on_wet_road};
    if (outlook.road == Road::wet && outlook.is_shower && outlook.rains)
        return Decision{Advice::stay_out, "weather.light_rain_stay_out"};
    // What falls already is no news, and `TyreCompound` tells by how long it has what to fit.
    if (outlook.road == Road::unknown && (heavy_rain_s <= soon_s ? outlook.has_wrong_tyres : outlook.rains))
        return std::nullopt;
    const bool may_stay_out = outlook.stop_s > 0;
    if (rain_s > soon_s) {
        // At laps of 100 s, 1500 dry seconds and a stop of 50 s make 15.5 laps, so with 15 left he
        // is told to stay out.
        const bool race_ends_first =
            may_stay_out && rain_s < RainToCome::never
            && outlook.laps_left < outlook.laps_until(outlook.rain.dry_for_s + outlook.stop_s);
        return race_ends_first
                   ? std::optional(Decision{Advice::stay_out, "weather.rain_30min_session_ending"})
                   : std::nullopt;
    }
    if (outlook.laps_from(rain_s) <= 0) return std::nullopt;
    // Only light rain is coming: 5 laps in it cost 40 s, less than a stop of 50 s, so he stays
    // out.
    if (heavy_rain_s == RainToCome::never)
        return may_stay_out && outlook.stop_s > cost_from(rain_s)
                   ? std::optional(Decision{Advice::stay_out, "weather.light_rain_stay_out"})
                   : std::nullopt;
    if (heavy_rain_said_ || heavy_rain_s > soon_s || outlook.stop_s >= cost_from(heavy_rain_s))
        return std::nullopt;
    // Heavy rain in 150 s is 2 laps away at 100 s a lap and gives a warning; at 100 s or less he
    // has to come in now.
    const auto laps = static_cast<std::int32_t>(std::ceil(outlook.laps_until(heavy_rain_s)));
    return laps > 1 ? Decision{Advice::pit_soon, "weather.heavy_rain_pit_soon", laps}
                    : Decision{Advice::pit_now, "weather.heavy_rain_pit_now"};
}

std::optional<WeatherStrategy::Decision> WeatherStrategy::decide_on_wets(const Outlook& outlook) const {
    if (outlook.road == Road::damp) {
        constexpr float worth_planning = 8;  // laps
        const bool dries_for_good = !outlook.rains && outlook.rain.rain_in_s == RainToCome::never;
        const bool is_too_late = outlook.stop_s > 0 && outlook.laps_left <= worth_planning;
        if (drying_said_ || !dries_for_good || is_too_late) return std::nullopt;
        // The 5 laps are a fixed figure, not worked out from how fast the track dries.
        return Decision{Advice::pit_soon, "weather.track_drying_pit_soon", 5};
    }
    if (outlook.road != Road::dry || !outlook.slicks_pay) return std::nullopt;
    // Both keys call him in, and only the wording differs: with a stop of 50 s, 20 laps at 3 s
    // make 60 and take the first, 15 make 45 and take the second.
    return Decision{Advice::pit_now, outlook.laps_left * wets_in_the_dry_s > outlook.stop_s
                                         ? "weather.dry_track_on_wets_pit_now"
                                         : "weather.dry_track_wets_degrading"};
}

// He is called in until he has other tyres, or these are right after all.
void WeatherStrategy::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    snapshot.fuel_stop.tyres = tyres_to_fit(tick);
    const Road road = tick.frame.session.road();
    // Comparing the tires ends the call as soon as the other kind is on, even if judge() has not
    // run since.
    const bool is_called_in = last_ && last_->advice == Advice::pit_now && !pit_lane_is_closed(tick)
                              && on_wets_ == tick.frame.on_wet_compound();
    const bool are_wrong =
        on_wets_ ? road == Road::dry && pays_to_fit_slicks(tick)
                 : (road == Road::wet || tick.rain.heavy_rain_in_s <= soon_s) && pays_from_this_lap(tick);
    if (is_called_in && are_wrong) call_in(snapshot.fuel_stop, tick, "other tires");
}

}
