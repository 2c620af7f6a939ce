/*
 * Follows the set of tyres on the car, its wear and the rain, and picks at most one remark about
 * them at a time. judge() first brings the stint and the rain clocks up to date, then asks the
 * about_ methods in order of urgency until one has a line. They read the stint's start, its laps
 * and the flags of what was told. Most of those flags are set by callbacks once the driver has
 * heard a line, and begin_stint() clears the ones that belong to a set of tyres.
 */
#include "driving/analyses/car/tyre_compound.h"

#include "base/log.h"
#include "base/row_for.h"
#include "base/text.h"
#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/weather_strategy.h"
#include "driving/driving_snapshot.h"
#include "driving/readings/game_cars.h"
#include "driving/readings/tyre_temperatures.h"
#include "driving/readings/wheel_readings.h"
#include "driving/tick/race_moment.h"

#include <algorithm>
#include <array>

namespace driving {

using coaching::Priority;
using coaching::Trigger;
using telemetry::TelemetryData;

namespace {

struct CompoundFacts {
    std::string_view name;
    int life;  // laps, usually
};
// The rows hold no Compound, so their order has to be that of the enum.
constexpr std::array<CompoundFacts, 6> compounds{
    {{"soft", 15}, {"medium", 25}, {"hard", 40}, {"intermediate", 30}, {"wet", 35}, {"unknown", 20}}};
const CompoundFacts& facts(Compound compound) { return row_for(compounds, compound); }

std::string name_of(Compound compound, const Texts& texts) {
    return compound == Compound::unknown
               ? ""
               : texts.translate(fmt::format("compound.name.{}", facts(compound).name));
}

// Many tyres bear a name that says nothing: those lines do without one.
std::string key_for(std::string key, Compound compound) {
    return compound == Compound::unknown ? std::move(key) + "_any" : key;
}

std::optional<float> mean_wear(const TelemetryData& frame) {
    const telemetry::Wheels* wear = frame.tyre_wear.if_told();
    return wear ? std::optional(mean_of_wheels(*wear)) : std::nullopt;
}

std::string whole(float value) { return fmt::format("{:.0f}", value); }

bool rains_heavily(const telemetry::SessionContext& session) { return session.rain_level > 0.5F; }

// Relies on soft, medium and hard coming first in the enum. The game's own kind of tyre helps
// where the compound is unknown.
bool is_on_slicks(const TelemetryData& frame, Compound compound) {
    return compound <= Compound::hard || frame.tyre() == telemetry::Tyre::dry;
}

// High priority means "come in now" here: it also sets the pit call trigger and the longer expiry.
Remark line(std::string key, Priority priority, NamedValues values, WhenHeard then = {}) {
    const bool calls_in = priority == Priority::high;
    return {{.key = std::move(key),
             .values = std::move(values),
             .priority = priority,
             .expiry_s = calls_in ? 10.0 : 8.0,
             .trigger = calls_in ? Trigger::pit_call : Trigger::none},
            std::move(then)};
}

}

// Asks the surest source first: the game's kind of tyre, then its name, and the number only if the
// name is empty. A name that fits no sign becomes medium if it starts with "d" and has more than
// two letters, and is otherwise unknown.
Compound compound_of(const TelemetryData& frame) {
    struct Sign {
        std::string_view part;
        Compound compound;
    };
    constexpr std::array signs{Sign{"soft", Compound::soft}, Sign{"c5", Compound::soft},
                               Sign{"c4", Compound::soft},   Sign{"medium", Compound::medium},
                               Sign{"c3", Compound::medium}, Sign{"hard", Compound::hard},
                               Sign{"c2", Compound::hard},   Sign{"c1", Compound::hard},
                               Sign{"c0", Compound::hard},   Sign{"dry", Compound::medium}};
    if (frame.tyre() == telemetry::Tyre::wet) return Compound::wet;
    if (frame.tyre() == telemetry::Tyre::intermediate) return Compound::intermediate;
    const std::string name = lower(frame.tyre_compound_name);
    for (const auto& [part, compound] : signs)
        if (name.find(part) != name.npos) return compound;
    if (!name.empty()) return name[0] == 'd' && name.size() > 2 ? Compound::medium : Compound::unknown;
    switch (frame.tyre_compound) {
        case 16:
        case 17: return Compound::soft;
        case 18: return Compound::medium;
        case 19:
        case 20:
        case 21: return Compound::hard;
        case 7: return Compound::intermediate;
        case 8: return Compound::wet;
        default: return Compound::unknown;
    }
}

// Heavy rain stands in for a wet road only where the game does not tell the road's state. On a
// damp road no tyre is wrong.
bool has_wrong_tyres(const TelemetryData& frame) {
    const telemetry::Road road = frame.session.road();
    const bool is_wet =
        road == telemetry::Road::wet || (road == telemetry::Road::unknown && rains_heavily(frame.session));
    return is_wet ? is_on_slicks(frame, compound_of(frame))
                  : road == telemetry::Road::dry && frame.on_wet_compound();
}

// Must run before the about_ methods, which read the stint it keeps. Any one sign of fresh tyres
// begins a new stint: another set number, another known compound, a lower age or less wear.
void TyreCompound::follow_stint(const Tick& tick) {
    const TelemetryData& frame = tick.frame;
    const Compound fitted = compound_of(frame);
    // Set numbers count only above 0, so a missing one does not look like a change.
    const bool is_other_set = last_set_ > 0 && frame.tyre_set > 0 && frame.tyre_set != last_set_;
    const bool is_other_compound = fitted != Compound::unknown && fitted != compound_;
    const auto wear = mean_wear(frame);
    // Wear has to fall by more than 1: from 42 to 41.5 is the same set, from 42 to 3 is another.
    const bool is_younger =
        (last_age_ > 0 && frame.tyre_age_laps < last_age_) || (wear && last_wear_ && *wear < *last_wear_ - 1);
    if (is_other_set)
        log_info("[TIRE_COMPOUND] New stint: tyre set {} -> {} (lap {})", last_set_, frame.tyre_set,
                 frame.lap_number);
    const bool is_first = last_lap_ == 0;
    if (is_first || is_other_set || is_other_compound || is_younger) begin_stint(frame, fitted);
    last_age_ = frame.tyre_age_laps;
    last_set_ = frame.tyre_set;
    if (wear) last_wear_ = wear;
    // Has to follow begin_stint(), which would overwrite the earlier start. It only ever moves the
    // start back: with 5 resumed, a start of 12 and a last lap of 12, `laps_` becomes 7.
    if (const auto began = tick.own_pits.resumed_stint; began && *began < start_lap_) {
        start_lap_ = *began;
        laps_ = last_lap_ - start_lap_;
    }

    // From here on once for each new lap, so the wear history gets one entry a lap.
    if (frame.lap_number <= last_lap_) return;
    last_lap_ = frame.lap_number;
    laps_ = frame.lap_number - start_lap_;
    if (const telemetry::Wheels* each = frame.tyre_wear.if_told()) wear_.add_lap(frame.lap_number, *each);
}

void TyreCompound::begin_stint(const TelemetryData& frame, Compound compound) {
    compound_ = compound;
    start_lap_ = frame.lap_number;
    laps_ = 0;
    wear_ = {};
    told_wear_ = told_stop_ = told_drying_ = false;
    mismatch_ = {};
}

std::optional<int> TyreCompound::laps_left(const TelemetryData& frame) const {
    if (!frame.tyre_wear.if_told()) return std::nullopt;
    // Without a measured rate, or with one of 0.5 or less, the usual life counts: a medium after
    // 10 laps has 25 - 10 = 15 left. This can fall below zero, so callers limit or test it.
    return wear_.per_lap() > 0.5F ? wear_.laps_left() : facts(compound_).life - laps_;
}

void TyreCompound::judge(const Tick& tick, Lines& lines) {
    // Both run before any return, as stint and rain have to be followed while nothing may be said.
    follow_stint(tick);
    follow_rain(tick);
    if (is_last_lap(tick) || !line_.is_due(tick.now)) return;
    Line line;
    // Wear and weather call for a stop, so they are left out when it is too late for one. The rest
    // are asked in either case.
    if (!is_too_late_for_stop(tick)) {
        line = about_wear(tick);
        if (!line) line = about_weather(tick);
    }
    if (!line) line = about_stop(tick);
    if (!line) line = about_track_temperature(tick);
    if (!line) line = about_stint(tick);
    if (!line) return;
    // The pause starts when a line is added, whether or not it is heard later.
    line_.start(tick.now);
    lines.add(std::move(*line));
}

bool TyreCompound::last_to_the_end(const Tick& tick) const {
    // An unknown number of laps left counts as 0. With 12 left and 11.5 to go the tyres last, and
    // lines about replacing them are held back.
    return tick.laps_to_go && static_cast<float>(laps_left(tick.frame).value_or(0)) >= *tick.laps_to_go;
}

TyreCompound::Line TyreCompound::about_wear(const Tick& tick) const {
    const telemetry::Wheels* wear = tick.frame.tyre_wear.if_told();
    const int left = laps_left(tick.frame).value_or(0);
    if (told_wear_ || !wear || last_to_the_end(tick)) return std::nullopt;
    const float most = *std::ranges::max_element(*wear);
    const NamedValue worn{"W", whole(most)};
    // Set on hearing, so that a line that was dropped can come again.
    const WhenHeard told = [](TyreCompound& self) { self.told_wear_ = true; };
    if (most > worn_out_tyre) return line("compound.wear_critical", Priority::high, {worn}, told);
    // The milder line needs all three: wear over 65, more than 10 laps on the set and fewer than 5
    // left.
    if (most <= 65 || laps_ <= 10 || left >= 5) return std::nullopt;
    return line(key_for("compound.wear_high", compound_), Priority::medium,
                {worn, {"R", std::to_string(std::max(left, 0))}, {"C", name_of(compound_, tick.texts)}},
                told);
}

// Where the game does not tell how wet the road is
bool TyreCompound::must_have_dried(const Tick& tick) const {
    constexpr double until_dry = 360;  // s without rain, at racing speed
    // Rain that ended at 1000 s makes the road count as dry from 1360 s. If it never rained there
    // is no clock, and the answer is no.
    return rain_over_since_ && tick.now - *rain_over_since_ >= until_dry;
}

void TyreCompound::follow_rain(const Tick& tick) {
    // Keeps the start of an unbroken spell: later ticks leave it alone, and the first tick without
    // it clears it.
    const auto follow = [&](std::optional<double>& since, bool rains) {
        if (!rains) since.reset();
        if (rains && !since) since = tick.now;
    };
    // Read before `rain_since_` is updated. On the first tick after the rain that clock is
    // cleared, and without this copy `rain_over_since_` would never start.
    const bool has_rained = rain_since_ || rain_over_since_;
    follow(rain_since_, tick.frame.session.is_raining());
    follow(rain_over_since_, has_rained && !tick.frame.session.is_raining());
    follow(heavy_rain_since_, rains_heavily(tick.frame.session));
    const telemetry::Road road = tick.frame.session.road();
    const bool is_dry =
        road == telemetry::Road::unknown ? must_have_dried(tick) : road == telemetry::Road::dry;
    // Slicks on a dry road end the matter, so a new shower can be spoken of in the same stint.
    if (!is_dry || !is_on_slicks(tick.frame, compound_)) return;
    mismatch_ = {};  // the next rain is another one
    told_light_rain_ = false;
}

TyreCompound::Line TyreCompound::about_weather(const Tick& tick) const {
    // s of heavy and of light rain, where the game does not tell how wet the road is
    constexpr double until_wet = 30, until_damp = 90;
    const telemetry::SessionContext& session = tick.frame.session;
    telemetry::Road road = session.road();
    // Only this method's copy of the road changes; it lets the branch for a wet road below handle
    // 30 s of heavy rain.
    if (road == telemetry::Road::unknown && heavy_rain_since_ && tick.now - *heavy_rain_since_ >= until_wet)
        road = telemetry::Road::wet;
    if (road == telemetry::Road::unknown && rain_since_ && tick.now - *rain_since_ >= until_damp
        && !told_light_rain_ && cars_of(tick.game).have_intermediates && compound_ <= Compound::hard)
        return line("compound.dry_to_inter", Priority::medium, {},
                    [](TyreCompound& self) { self.told_light_rain_ = true; });
    // Goes by time alone, as there is no wetness to read. A told road is left to the branches
    // below.
    if (road == telemetry::Road::unknown && must_have_dried(tick) && !told_drying_
        && tick.frame.on_wet_compound() && pays_to_fit_slicks(tick))
        return line("compound.inter_to_dry", Priority::medium, {},
                    [](TyreCompound& self) { self.told_drying_ = true; });
    if (!mismatch_.is_due(tick) || road == telemetry::Road::unknown || !can_still_come_in(tick))
        return std::nullopt;
    const float wetness = session.wetness.value_or(0);
    // The number of stops is copied when the line is made, since the callback runs later and gets
    // no tick.
    const auto mismatch = [stops = tick.own_pits.stops](const char* key, Priority priority) {
        return line(key, priority, {}, [stops](TyreCompound& self, const Heard& heard) {
            self.mismatch_.has_heard(heard.at, stops);
        });
    };
    if (road == telemetry::Road::wet) {
        if (is_on_slicks(tick.frame, compound_) && pays_to_fit_wets(tick))
            return mismatch("compound.mismatch_wet", Priority::high);
        // An unknown wetness was taken as 0, so it does not lead to full wets here.
        if (compound_ == Compound::intermediate && wetness > 0.7F)
            return mismatch("compound.inter_to_wet", Priority::medium);
    } else if (road == telemetry::Road::damp) {
        return std::nullopt;  // either will do
    } else if (!pays_to_fit_slicks(tick)) {
        return std::nullopt;
    } else if (compound_ == Compound::wet) {
        // On a dry road, full wets stay on without a call while it still rains.
        if (!session.is_raining()) return mismatch("compound.mismatch_dry", Priority::high);
    } else if (compound_ == Compound::intermediate && wetness < 0.1F) {
        return mismatch("compound.inter_to_dry", Priority::medium);
    }
    return std::nullopt;
}

TyreCompound::Line TyreCompound::about_stop(const Tick& tick) const {
    const auto left = laps_left(tick.frame);
    // The division is in whole laps: a medium with a life of 25 qualifies from lap 18 of its
    // stint. An empty `left` fails the first comparison, so it can be read below.
    const bool is_time = left >= 4 && left <= 7 && laps_ >= facts(compound_).life * 3 / 4;
    // Unknown laps to go count as 0 and keep the line back.
    if (told_stop_ || !is_time || tick.laps_to_go.value_or(0) < 6 || last_to_the_end(tick)
        || waits_for_stop_window(tick))
        return std::nullopt;
    return line(
        key_for("compound.pit_window", compound_), Priority::medium,
        {{"C", name_of(compound_, tick.texts)}, {"L", std::to_string(laps_)}, {"R", std::to_string(*left)}},
        [](TyreCompound& self) { self.told_stop_ = true; });
}

TyreCompound::Line TyreCompound::about_track_temperature(const Tick& tick) const {
    const auto track = tick.frame.session.track_temp;
    // Asks for 120 s since the last line of this analysis, on top of the common pause, as these
    // remarks can wait.
    if (!track || !Cooldown{120, line_.started}.is_due(tick.now)) return std::nullopt;
    const NamedValue degrees{"T", std::to_string(*track)};
    // An empty rate is not greater than 3.5, so it is not read below.
    if (*track >= 41 && compound_ == Compound::soft && laps_ >= 6 && wear_.per_lap() > 3.5F)
        return line("compound.hot_track", Priority::low,
                    {degrees, {"R", fmt::format("{:.1f}", *wear_.per_lap())}});
    const auto tyres = mean_tyre_temperature(tick.frame);
    // An empty optional compares as less than 75, hence the second test of `tyres`.
    if (*track < 20 && compound_ == Compound::hard && laps_ >= 4 && tyres < 75.0F && tyres)
        return line("compound.cold_track", Priority::medium, {degrees, {"E", whole(*tyres)}});
    return std::nullopt;
}

TyreCompound::Line TyreCompound::about_stint(const Tick& tick) {
    const TelemetryData& frame = tick.frame;
    const auto left = laps_left(frame);
    // `laps_` stays at 10 or 20 for a whole lap, so the lap number is kept to say it once.
    const bool is_round = laps_ > 0 && laps_ % 10 == 0 && told_stint_lap_ != frame.lap_number;
    if (!is_round || last_to_the_end(tick) || told_stop_ || compound_ == Compound::unknown || !wear_.per_lap()
        || left.value_or(0) <= 0)
        return std::nullopt;
    // Noted at once, not on hearing: judge() asks this method last and adds whatever it returns.
    told_stint_lap_ = frame.lap_number;
    return line("compound.stint_update", Priority::low,
                {{"L", std::to_string(laps_)},
                 {"C", name_of(compound_, tick.texts)},
                 {"R", fmt::format("{:.1f}", *wear_.per_lap())},
                 {"E", std::to_string(*left)}});
}

void TyreCompound::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    // Until follow_stint() has seen a lap, there is no stint to show.
    if (last_lap_ > 0) snapshot.figures.tyre_stint = {facts(compound_).name, laps_, laps_left(tick.frame)};
}

}
