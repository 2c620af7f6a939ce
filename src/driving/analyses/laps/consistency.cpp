/*
 * Judges at the end of a lap how evenly the driver repeats lap and sector times, and speaks of the
 * least even of them. observe gathers over the lap whether the car left the road or spun, and
 * judge takes that over and clears it. Laps that can be compared are brought to the pace of the
 * latest run before their spread is measured, so a change of car or road does not count against
 * the driver. The same spread feeds the count of even laps, the noted weakness and the spoken
 * line.
 */
#include "driving/analyses/laps/consistency.h"

#include "base/statistics.h"
#include "base/texts.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/analyses/phrases.h"
#include "driving/laps/lap_result.h"
#include "driving/tick/analyses.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <map>
#include <numeric>

namespace driving {

using coaching::Priority;

namespace {

constexpr std::size_t fewest_times = 5;
constexpr float uneven = 2, very_uneven = 3;        // percent
constexpr float lap_margin = 8, sector_margin = 4;  // s

// A missed gear, say: who drives all other laps alike knows how to.
bool is_one_slip(std::vector<float> times) {
    // The list must not be empty. The times 90.0, 90.1, 90.2, 90.1 and 97.0 deviate by about 3
    // percent, but by less than 0.1 without the 97.0: one slip, not an uneven driver.
    times.erase(std::ranges::max_element(times));
    return spread_of(std::move(times)).deviation < even_laps_deviate;
}

}

// Unknown times, stored as 0, drop out first, and the others keep their order.
std::vector<float> lap_times_in_band(const std::vector<float>& times, float margin) {
    std::vector<float> sorted;
    std::ranges::copy_if(times, std::back_inserter(sorted), [](float time) { return time > 0; });
    if (sorted.empty()) return {};
    std::ranges::sort(sorted);
    // Half the median cuts off laps that were far too short, so that they cannot set the pace.
    // With 40, 90, 91, 92 and 130 s and a margin of 8, the least is 45.5, the quickest 90 and the
    // most 98, which leaves 90, 91 and 92. The median itself passes the limit, so a quickest time
    // is always found.
    const float least = sorted[sorted.size() / 2] / 2;
    const float quickest = *std::ranges::lower_bound(sorted, least);
    const float most = quickest + std::max(0.08F * quickest, margin);
    std::vector<float> kept;
    std::ranges::copy_if(times, std::back_inserter(kept),
                         [&](float time) { return time >= least && time <= most; });
    return kept;
}

Spread spread_of(std::vector<float> times) {
    if (times.empty()) return {};
    std::ranges::sort(times);
    const auto count = static_cast<float>(times.size());
    const float mean = std::accumulate(times.begin(), times.end(), 0.0F) / count;
    const float squares = std::accumulate(times.begin(), times.end(), 0.0F, [&](float sum, float time) {
        return sum + (time - mean) * (time - mean);
    });
    // Five times give their full range; of twenty, one is left out at each end. The deviation
    // still takes in all of them.
    const auto at = [&](float share) {
        return times[static_cast<std::size_t>(std::lround(share * (count - 1)))];
    };
    return {
        .range = at(0.95F) - at(0.05F), .deviation = std::sqrt(squares / count) / mean * 100, .mean = mean};
}

// Below five usable times the score stays at 100. The limits belong to the worse step: exactly 1
// percent gives 85, and exactly 3 gives 50.
int consistency_score(const std::vector<float>& lap_times) {
    const std::vector<float> times = lap_times_in_band(lap_times, lap_margin);
    if (times.size() < fewest_times) return 100;
    const float deviation = spread_of(times).deviation;
    return deviation < even_laps_deviate ? 100 : deviation < uneven ? 85 : deviation < very_uneven ? 70 : 50;
}

struct Consistency::Finding {
    std::string_view what;  // "laptime", "s1"
    Spread spread;
};

// The first lap after a stop or a slow start is a warm-up, and one far off the pace an accident. A wet road
// has a pace of its own.
std::vector<Consistency::Lap> Consistency::comparable_laps() const {
    // laps_ must not be empty: its last lap decides whether wet or dry laps are compared.
    float fastest = std::numeric_limits<float>::infinity();
    for (const Lap& lap : laps_)
        if (!lap.is_disturbed && lap.is_wet == laps_.back().is_wet) fastest = std::min(fastest, lap.times[0]);
    std::vector<Lap> kept;
    // Starts as true, so the first stored lap counts as a warm-up. The exchange stands first in
    // the condition because it has to run for each lap, also for one that fails the other tests.
    // With a fastest lap of 90 s, laps up to 117 s stay.
    bool was_disturbed = true;
    for (const Lap& lap : laps_)
        if (!std::exchange(was_disturbed, lap.is_disturbed) && !lap.is_disturbed
            && lap.is_wet == laps_.back().is_wet && lap.times[0] <= 1.3F * fastest)
            kept.push_back(lap);
    return without_pace_of_runs(kept);
}

// Other tires, another load of fuel or a colder road make all laps of a run slower, and no driver uneven.
std::vector<Consistency::Lap> Consistency::without_pace_of_runs(const std::vector<Lap>& laps) {
    // Each run is shifted by the difference between its median and that of the latest run. If an
    // earlier run has a median of 92 s and the latest one of 90, its lap of 93 becomes 91: its
    // distance from the pace stays, the pace itself goes. Lap and sectors are shifted on their
    // own, and an unknown time stays 0.
    if (laps.empty()) return {};
    std::map<int, std::vector<Lap>> runs;
    for (const Lap& lap : laps) runs[lap.run].push_back(lap);
    const auto pace_of = [](const std::vector<Lap>& run, std::size_t part) {
        std::vector<double> times;
        for (const Lap& lap : run)
            if (lap.times[part] > 0) times.push_back(lap.times[part]);
        return median(std::move(times));
    };
    std::array<std::optional<double>, 4> now;
    // The map is sorted by run number, so its last entry is the latest run.
    for (std::size_t part = 0; part < now.size(); ++part) now[part] = pace_of(runs.rbegin()->second, part);
    std::vector<Lap> level;
    for (auto& [number, run] : runs) {
        if (run.size() < 2) continue;  // its only one tells nothing
        for (std::size_t part = 0; part < now.size(); ++part) {
            const auto then = pace_of(run, part);
            if (!then || !now[part]) continue;
            for (Lap& lap : run)
                if (lap.times[part] > 0) lap.times[part] += static_cast<float>(*now[part] - *then);
        }
        std::ranges::move(run, std::back_inserter(level));
    }
    return level;
}

void Consistency::observe(const Tick& tick) {
    // spin_.step stands first so that it runs on each tick, also when the car is off the road.
    has_left_road_ |= spin_.step(tick.frame, tick.now) || tick.hindrance == Hindrance::off_road;
}

void Consistency::judge(const Tick& tick, Lines& lines, Analyses& all) {
    const LapResult& lap = *tick.lap;
    // Taken over before the early returns, like the surface below; otherwise a lap that is skipped
    // would pass its trouble on to the next one.
    const bool has_left_road = std::exchange(has_left_road_, false);
    // Not every game tells of its pits. Who stands at a stop stands longer than after a spin.
    const auto activity = lap.notes.activity.signals();
    const bool has_stopped = activity && activity->stationary_fraction > 0.05F;
    const bool has_road_changed = std::exchange(surface_, tick.surface) != tick.surface;
    const bool is_disturbed = lap.driven.is_pit_lap() || has_stopped || lap.notes.was_neutralized
                              || lap.notes.conditions.weather_turned || has_road_changed;
    // An invalid lap is dropped, but not if it is disturbed: it is needed in laps_ to mark the lap
    // after it as a warm-up and to begin a new run.
    if (lap.driven.lap_time <= 0 || (!lap.notes.is_valid && !is_disturbed)) return;
    if (has_left_road && !is_disturbed) {  // that is no lack of rhythm, but no calm lap either
        even_laps = 0;
        return;
    }
    if (lap.notes.was_hindered && !is_disturbed) return;
    run_ += is_disturbed;
    // Missing sectors become 0, which the later steps read as not known.
    const auto [s1, s2, s3] = lap.sectors.value_or(std::array<double, 3>());
    laps_.push_back({.times = {static_cast<float>(lap.driven.lap_time), static_cast<float>(s1),
                               static_cast<float>(s2), static_cast<float>(s3)},
                     .is_disturbed = is_disturbed,
                     .is_wet = lap.notes.conditions.is_wet,
                     .run = run_});
    const std::vector<Lap> kept = comparable_laps();
    // Too few laps leave even_laps as it was.
    if (kept.size() < fewest_times) return;
    std::vector<float> lap_times;
    std::ranges::transform(kept, std::back_inserter(lap_times),
                           [](const Lap& each) { return each.times[0]; });
    even_laps = spread_of(lap_times).deviation < even_laps_deviate ? even_laps + 1 : 0;

    std::optional<Finding> worst;
    const auto look = [&](std::size_t part, std::string_view what, float margin) {
        std::vector<float> times;
        times.reserve(kept.size());
        for (const Lap& each : kept) times.push_back(each.times[part]);
        times = lap_times_in_band(times, margin);
        if (times.size() < fewest_times) return;
        const Spread spread = spread_of(times);
        // Written as a negation so that a deviation that is not a number is turned away too. The
        // rest is asked for last, so that a part without a finding does not start it. A part that
        // is then beaten by a wider range has started its own all the same.
        if (!(spread.deviation >= uneven) || is_one_slip(times) || !rest_[part].start_if_due(tick.now))
            return;
        if (!worst || spread.range > worst->spread.range) worst = Finding{what, spread};
    };
    // The whole lap comes before the sectors, so the weakness noted next can only be that of the
    // lap. Its loss is the deviation in seconds: 2.5 percent of 90 s is 2.25 s.
    look(0, "laptime", lap_margin);
    if (worst) {
        const auto& [range, deviation, mean] = worst->spread;
        all.get<Weaknesses>().note(tick.track.key, {.kind = "lap_consistency",
                                                    .severity = deviation >= very_uneven ? 0.9F : 0.6F,
                                                    .loss = deviation / 100 * mean});
    }
    // Sectors are compared only where the game sets them itself. A sector replaces the lap as the
    // finding if its range in seconds is wider.
    constexpr std::array names{"s1", "s2", "s3"};
    for (std::size_t i = 0; i < names.size() && tick.frame.sectors == telemetry::Sectors::the_games; ++i)
        look(i + 1, names[i], sector_margin);
    if (!worst) return;

    // Asked again here, because the finding may by now be a sector.
    const bool is_poor = worst->spread.deviation >= very_uneven;
    lines.add({.key = fmt::format("consistency.{}_{}", worst->what, is_poor ? "poor" : "fair"),
               .values = {{"range", delta_phrase(tick.texts, worst->spread.range)}},
               .priority = is_poor ? Priority::high : Priority::medium,
               .expiry_s = is_poor ? 10.0 : 8.0,
               .reason = tick.texts.translate("reason.consistency.repeatable_builds_speed")});
}

}
