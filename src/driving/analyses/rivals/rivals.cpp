#include "driving/analyses/rivals/rivals.h"

#include "base/log.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/standings/rival_name.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"
#include "telemetry/race_clock.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using telemetry::OpponentData;

namespace {

CoachingMessage rival_line(std::string_view key, NamedValues values, Priority priority = Priority::low) {
    return {.key = std::string(key), .values = std::move(values), .priority = priority, .expiry_s = 8};
}

// Places behind the driver; negative: ahead
std::optional<std::int32_t> places_behind(const OpponentData& car, const Tick& tick) {
    const auto position = tick.place.of(car);
    if (!position || tick.place.position < 1) return std::nullopt;
    return *position - tick.place.position;
}

std::string side_of(std::int32_t places_behind) { return places_behind < 0 ? "ahead" : "behind"; }

const OpponentData* find_car(std::int32_t id, const Tick& tick) {
    const auto car = std::ranges::find(tick.standings.opponents, id, &OpponentData::id);
    return car == tick.standings.opponents.end() ? nullptr : &*car;
}

}

bool Rivals::matters(const Tick& tick) { return tick.analysis_enabled && tick.race; }

void Rivals::observe(const Tick& tick) {
    if (!tick.race) return;
    const bool is_neutralized = is_behind_safety_car(tick);
    own_.begin_stint_after(tick.own_pits.stops);
    own_.follow(tick.frame.lap_number, tick.frame.last_lap_time_ms, tick.in_pits || is_neutralized, tick.now);
    const telemetry::SessionContext& session = tick.frame.session;
    stops_required_ = std::max({stops_required_, session.missing_mandatory_pits_count().value_or(0),
                                has_stop_window(session) ? 1 : 0});
    if (has_stop_window(session)) stops_until_ = session.pit_window_end_seconds;
    std::erase_if(stops_, [&](const Stop& stop) { return tick.now - stop.at > 5; });
    for (const OpponentData& car : tick.standings.opponents) {
        if (!car.is_active) continue;
        Rival& rival = rivals_[car];
        if (places_behind(car, tick).value_or(0) < 0) rival.ahead_at = tick.now;
        follow_stop(rival, car, tick);
        rival.laps.follow(car, is_neutralized, tick.now);
        rival.lap = car.lap_number;
    }
}

std::optional<float> Rivals::pace_of(std::int32_t car) const {
    const Rival* rival = rivals_.find(car);
    return rival ? rival->laps.pace() : std::nullopt;
}

std::optional<float> Rivals::advantage_of(std::int32_t car) const {
    const auto own = own_.pace(), other = pace_of(car);
    return own && other ? std::optional(*own - *other) : std::nullopt;
}

void Rivals::follow_stop(Rival& rival, const OpponentData& car, const Tick& tick) {
    constexpr double shortest_service_s = 15;  // less is a drive through
    const bool in_pits = !car.is_on_track();
    const bool was_known = std::exchange(rival.is_known, true),
               was_in_pits = std::exchange(rival.is_in_pits, in_pits);
    if (!was_in_pits) rival.has_stood = false;
    rival.has_stood |= !car.speed || car.stands();  // where nobody tells, the time decides alone
    if (in_pits && !was_in_pits && was_known) {
        rival.came_in = tick.now;
        stops_.push_back({car.id, false, tick.now});
    }
    if (in_pits || !was_in_pits) return;
    const auto came_in = std::exchange(rival.came_in, std::nullopt);
    if (!came_in || !rival.has_stood || tick.now - *came_in < shortest_service_s) return;
    log_info("[COMPINTEL] {} service stop counted, pit lane transit {:.1f}s", car.name, tick.now - *came_in);
    ++rival.stops;
    rival.lap_of_stop = car.lap_number;
    rival.laps.clear();
    stops_.push_back({car.id, true, tick.now});
}

void Rivals::judge(const Tick& tick, Lines& lines, Analyses& all) {
    constexpr double just_passed_s = 10;  // who has, or has been, hears nothing of the other's pace
    if (tick.in_pits || tick.frame.speed <= 5 || tick.has_finished() || !rest_.is_due(tick.now)
        || nears_last_lap_or_flag(tick))
        return;
    // Who stops is news behind a safety car, too.
    const bool fights = may_fight(tick) && !all.get<Radio>().place().is_about_to_hear(tick);
    Line line = stop_line(tick);
    if (!line && fights) line = train_line(tick);
    if (!line) line = must_stop_line(tick);
    if (!line && fights && tick.place_held_s >= just_passed_s) line = pace_line(tick);
    if (!line) return;
    rest_.start(tick.now);
    lines.add(std::move(*line));
}

// Whose stop wins the driver a place is told with that place, which he has won or will have in a moment.
Rivals::Line Rivals::stop_line(const Tick& tick) {
    constexpr std::int32_t next_to = 2, near = 5;  // places
    constexpr double just_passed_s = 15;
    constexpr float right_ahead_s = 10, just_behind_s = 10, longest_stop_s = 60;
    for (const Stop& stop : std::exchange(stops_, {})) {
        const OpponentData* car = find_car(stop.id, tick);
        const auto name = car ? rival_name(*car) : std::nullopt;
        const auto places = car ? places_behind(*car, tick) : std::nullopt;
        if (!name || !places || std::abs(*places) > (stop.is_over ? next_to : near)) continue;
        if (stop.is_over && std::fabs(car->gap_to_player_seconds.value_or(0)) > just_behind_s) continue;
        const bool may_lose_place =
            car->gap_to_player_seconds >= right_ahead_s && car->gap_to_player_seconds <= longest_stop_s;
        if (!stop.is_over && *places < 0 && !may_lose_place) continue;
        const auto ahead_at = rivals_[*car].ahead_at;
        if (!stop.is_over && *places > 0 && ahead_at && tick.now - *ahead_at < just_passed_s) continue;
        if (stop.is_over)
            return rival_line("compintel.fresh_tires", {{"name", *name}, {"relative", side_of(*places)}});
        return rival_line(*places < 0 ? "compintel.pitstop_still_ahead" : "compintel.pitstop_dropped_behind",
                          {{"name", *name}, {"pos", tick.place.position}}, Priority::medium);
    }
    return std::nullopt;
}

Rivals::Line Rivals::must_stop_line(const Tick& tick) {
    constexpr std::int32_t near = 3;  // places
    const auto owed = tick.frame.session.missing_mandatory_pits_count();
    const bool must_stop_too = owed ? *owed > 0 : tick.own_pits.stops < stops_required_;
    if (stops_required_ == 0 || must_stop_too || is_last_lap(tick)) return std::nullopt;
    const auto now = telemetry::seconds_since_green(tick.frame.session, tick.green_at_ms);
    if (now && stops_until_ && *now > *stops_until_) return std::nullopt;  // nobody can any more
    for (const OpponentData& car : tick.standings.opponents) {
        if (!car.pit_stops) continue;  // nobody knows
        Rival& rival = rivals_[car];
        const auto name = rival_name(car);
        const auto places = places_behind(car, tick);
        const std::int32_t stops = std::max<std::int32_t>(rival.stops, *car.pit_stops);
        if (!car.is_active || rival.must_stop_told || stops >= stops_required_ || !name || !places
            || std::abs(*places) > near)
            continue;
        rival.must_stop_told = true;
        return rival_line("compintel.must_pit", {{"name", *name}, {"relative", side_of(*places)}});
    }
    return std::nullopt;
}

// From the car ahead on, each within two seconds of the next one. Once, until it has broken up.
Rivals::Line Rivals::train_line(const Tick& tick) {
    constexpr float close_s = 2, near_s = 5;
    constexpr double broken_up_s = 60;
    constexpr std::int32_t least = 3;
    std::int32_t cars = 0;
    float nearest = 0, farthest = 0;
    for (std::int32_t position = tick.place.position - 1; position > 0; --position) {
        const auto car = std::ranges::find_if(tick.standings.opponents, [&](const OpponentData& other) {
            return tick.place.of(other) == position;
        });
        if (car == tick.standings.opponents.end() || !car->gap_to_player_seconds || !car->is_on_track())
            break;
        const float gap = *car->gap_to_player_seconds;
        if (cars == 0) nearest = gap;
        if (cars == 0 ? std::fabs(gap) > near_s : std::fabs(gap - farthest) > close_s) break;
        farthest = gap;
        ++cars;
    }
    if (cars < least) return std::nullopt;
    const auto length = gap_phrase(farthest - nearest);
    const auto seen_at = std::exchange(train_seen_at_, tick.now);
    if ((seen_at && tick.now - *seen_at < broken_up_s) || !length) return std::nullopt;
    return rival_line("compintel.bunched_field", {{"count", std::to_string(cars)}, {"gap", *length}},
                      Priority::medium);
}

Rivals::Line Rivals::pace_line(const Tick& tick) {
    constexpr std::int32_t laps_between = 5, fresh_laps = 2;
    constexpr float least_s = 0.3F, most_s = 3;
    if (is_last_lap(tick)) return std::nullopt;
    for (const auto& neighbour : {tick.place.ahead, tick.place.behind}) {
        const OpponentData* car = neighbour ? find_car(neighbour->id, tick) : nullptr;
        if (!car) continue;
        Rival& rival = rivals_[*car];
        const auto name = rival_name(*car);
        const float gain = advantage_of(car->id).value_or(0);
        if (!name || std::fabs(gain) < least_s || std::fabs(gain) > most_s
            || rival.lap - rival.lap_of_remark < laps_between || rival.lap - rival.lap_of_stop <= fresh_laps)
            continue;
        rival.lap_of_remark = rival.lap;
        const bool is_ahead = tick.place.ahead && tick.place.ahead->id == car->id;
        return rival_line(
            gain > 0 ? "compintel.pace_faster" : "compintel.pace_slower",
            {{"name", *name},
             {"side", tick.texts.translate(is_ahead ? "compintel.side_ahead" : "compintel.side_behind")},
             {"delta", gap_phrase(std::fabs(gain))}});
    }
    return std::nullopt;
}

}
