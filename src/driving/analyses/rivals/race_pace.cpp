#include "driving/analyses/rivals/race_pace.h"

#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/rivals/rivals.h"
#include "driving/laps/lap_result.h"
#include "driving/standings/rival_name.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using telemetry::OpponentData;

// A car that one of the two will catch
struct RacePace::Chase {
    const OpponentData* car;
    float gap;   // s
    float gain;  // s a lap by which the other car is faster
    std::int32_t laps;
};

namespace {

CoachingMessage pace_line(std::string_view key, NamedValues values, Priority priority = Priority::low) {
    return {.key = std::string(key), .values = std::move(values), .priority = priority, .expiry_s = 7};
}

std::string tenths(float seconds) { return fmt::format("{:.1f}", seconds); }

std::string name_of(const OpponentData& car, const Tick& tick) {
    const std::size_t start = std::min(car.name.find_first_not_of(' '), car.name.size());
    const std::string first = car.name.substr(start, car.name.find(' ', start) - start);
    return first.empty() || is_placeholder(car.name) ? tick.texts.translate("racepace.name_fallback") : first;
}

}

void RacePace::judge(const Tick& tick, Lines& lines, Analyses& all) {
    const telemetry::DrivenLap& lap = tick.lap->driven;
    own_.begin_stint_after(tick.own_pits.stops);
    // Who is behind is still on the lap that he has just ended, and with each one the tires fade.
    const auto pace_before = own_.pace();
    if (lap.lap_number >= 2 && !lap.visited_pit_lane && !tick.lap->notes.was_neutralized)
        own_.add(static_cast<float>(lap.lap_time));
    // He is at the line, where the last lap begins: that it is near is no reason to be silent.
    if (!own_.pace() || tick.place.position < 1 || tick.in_pits || tick.frame.speed <= 5
        || tick.has_finished() || !may_overtake(tick) || tick.frame.owes_penalty()
        || (has_spoken_ && !rest_.is_due(tick.now)))
        return;
    const Rivals& rivals = all.get<Rivals>();
    Line line = threat(tick, rivals, pace_before);
    if (!line) line = attack(tick, rivals);
    if (!line && !has_spoken_ && !is_last_lap(tick)) line = trend(tick);
    if (!line) return;
    has_spoken_ = true;
    rest_.start(tick.now);
    lines.add(std::move(*line));
}

std::optional<RacePace::Chase> RacePace::chase(const std::optional<Neighbour>& neighbour,
                                               std::optional<float> own, const Tick& tick,
                                               const Rivals& rivals) {
    constexpr float nearest_s = 1, farthest_s = 30, least_gain_s = 0.15F, longest_laps = 50;
    if (!neighbour || neighbour->gap < nearest_s || neighbour->gap >= farthest_s) return std::nullopt;
    const auto car = std::ranges::find(tick.standings.opponents, neighbour->id, &OpponentData::id);
    const auto other = rivals.pace_of(neighbour->id);
    if (car == tick.standings.opponents.end() || !own || !other) return std::nullopt;
    const float gain = *own - *other, until = neighbour->gap / std::fabs(gain);
    const bool is_plausible = std::fabs(gain) <= std::max(0.25F * *own, 3.0F);
    if (!is_plausible || std::fabs(gain) <= least_gain_s
        || until > std::min(longest_laps, tick.laps_to_go.value_or(longest_laps)))
        return std::nullopt;
    return Chase{&*car, neighbour->gap, gain, std::max(static_cast<std::int32_t>(std::ceil(until)), 1)};
}

RacePace::Line RacePace::threat(const Tick& tick, const Rivals& rivals, std::optional<float> own) {
    const auto threat = chase(tick.place.behind, own, tick, rivals);
    if (!threat || threat->gain < 0) return std::nullopt;
    const float laps = threat->gap / threat->gain;
    const NamedValue pos{"pos", tick.place.position + 1}, name{"name", name_of(*threat->car, tick)},
        until{"laps", threat->laps}, gap{"gap", gap_phrase(threat->gap)},
        rate{"closing_rate", tenths(threat->gain)};
    if (laps <= 2) return pace_line("racepace.threat_critical", {pos, rate, until, name}, Priority::high);
    if (laps <= 5 || threat->gain > 0.4F)
        return pace_line("racepace.threat_high", {pos, rate, gap, until, name}, Priority::medium);
    return pace_line("racepace.threat_medium", {pos, rate, gap, name});
}

RacePace::Line RacePace::attack(const Tick& tick, const Rivals& rivals) const {
    constexpr std::int32_t soon = 4;  // laps
    const auto attack = chase(tick.place.ahead, own_.pace(), tick, rivals);
    if (!attack || attack->gain > 0) return std::nullopt;
    const bool is_near = attack->laps < soon;
    return pace_line(is_near ? "racepace.attack_near" : "racepace.attack_far",
                     {{"pos", tick.place.position - 1},
                      {"our_advantage", tenths(-attack->gain)},
                      {"gap", gap_phrase(attack->gap)},
                      {"laps", attack->laps}},
                     is_near ? Priority::medium : Priority::low);
}

// The last two laps against the one before them, when both were quicker, or both slower
RacePace::Line RacePace::trend(const Tick& tick) const {
    constexpr float steady_s = 0.3F;
    const auto& laps = own_.laps();
    const std::size_t n = laps.size();
    if (std::any_of(laps.end() - 3, laps.end(), [&](float lap) { return own_.was_held_up(lap); }))
        return std::nullopt;
    const float first = laps[n - 2] - laps[n - 3], second = laps[n - 1] - laps[n - 3];
    const float change = first * second > 0 ? (first + second) / 2 : 0;
    const auto key = change < -steady_s  ? "racepace.trend_improving"
                     : change > steady_s ? "racepace.trend_declining"
                                         : "racepace.trend_stable";
    return pace_line(
        key, {{"pos", tick.place.position}, {"pace", lap_time_phrase(std::lround(*own_.pace() * 1000))}});
}

}
