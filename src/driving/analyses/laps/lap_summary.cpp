#include "driving/analyses/laps/lap_summary.h"

#include "coaching/trigger.h"
#include "driving/analyses/laps/sector_comparison.h"
#include "driving/analyses/phrases.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/sector_loss.h"
#include "driving/readings/damage.h"
#include "driving/tick/analyses.h"

#include <algorithm>

namespace driving {

using coaching::Priority;
using coaching::Trigger;

namespace {

using Sectors = std::array<std::int64_t, 3>;

coaching::CoachingMessage line(std::string key, Priority priority, double expiry_s, NamedValues values = {},
                               Trigger trigger = Trigger::none) {
    return {.key = std::move(key),
            .values = std::move(values),
            .priority = priority,
            .expiry_s = expiry_s,
            .trigger = trigger,
            .category = "lap_completion"};
}

// In qualifying it is what the driver waits for.
coaching::CoachingMessage time_line(const Tick& tick, std::string key, NamedValues values) {
    return line(std::move(key), tick.qualifying ? Priority::high : Priority::low, tick.qualifying ? 12 : 5,
                std::move(values), Trigger::lap_time);
}

// The lap and the best one, sector by sector.
struct Comparison {
    Sectors lap, best;

    [[nodiscard]] std::int64_t loss(std::size_t i) const { return best[i] > 0 ? lap[i] - best[i] : 0; }
    [[nodiscard]] std::size_t weakest() const {
        std::size_t weakest = 0;
        for (std::size_t i = 1; i < lap.size(); ++i)
            if (loss(i) >= loss(weakest)) weakest = i;
        return weakest;
    }
    [[nodiscard]] bool stands_out(std::size_t sector) const {
        std::array<SectorLoss, 3> losses;
        for (std::size_t i = 0; i < losses.size(); ++i)
            losses[i] = {static_cast<double>(best[i]) / 1000, static_cast<double>(loss(i)) / 1000};
        return loses_more_than_its_share(losses, sector);
    }
    // A mistake rather than a lack of pace
    [[nodiscard]] bool has_accident() const {
        for (std::size_t i = 0; i < lap.size(); ++i)
            if (static_cast<double>(loss(i)) > std::max(static_cast<double>(best[i]) * 0.08, 5000.0))
                return true;
        return false;
    }
};

Comparison compare(const LapResult& lap) {
    const database::PersonalBest& best = *lap.best_before;
    const auto [s1, s2, s3] = lap.sectors.value_or(std::array<double, 3>());
    return {
        .lap = {milliseconds(s1), milliseconds(s2), milliseconds(s3)},
        .best = {milliseconds(best.best_sector_1.value_or(0)), milliseconds(best.best_sector_2.value_or(0)),
                 milliseconds(best.best_sector_3.value_or(0))}};
}

}

void LapSummary::summarise_slower_lap(const Tick& tick, const SectorComparison& by_sector,
                                      Lines& lines) const {
    const std::int64_t time = milliseconds(tick.lap->driven.lap_time);
    const std::int64_t best = milliseconds(tick.lap->best_before->best_lap_time), loss = time - best;
    const auto tolerance = milliseconds(tick.frame.lap_time_tolerance());
    const NamedValue lap_value{"lap", lap_time_phrase(time)}, best_value{"pb", lap_time_phrase(best)};
    constexpr std::int64_t noticeable = 10;
    if (loss < noticeable) return;
    if (loss < tolerance)
        return lines.add(time_line(tick, tick.qualifying ? "lap.good_qualifying" : "lap.good_other",
                                   {lap_value, {"delta", seconds_phrase(loss)}, best_value}));

    const Comparison sectors = compare(*tick.lap);
    constexpr std::int64_t no_pace = 5000;  // a stop or a spin, where no sector tells
    if ((tick.held_up && !tick.qualifying) || sectors.has_accident() || (!tick.lap->sectors && loss > no_pace)
        || damage_score(tick.frame) >= damaged_from)
        return;
    const NamedValues pace{lap_value, {"delta", lap_gap_phrase(time, best)}, best_value};
    if (tick.qualifying) return lines.add(time_line(tick, "lap.pace_summary", pace));
    const std::size_t weakest = sectors.weakest();
    if (by_sector.was_in_traffic(weakest)) return;  // he has heard so
    const std::pair place(tick.track.key, weakest);
    const std::int64_t worth_a_word = tick.race ? std::max<std::int64_t>(10 * loss / 25, 200) : tolerance;
    if (tick.frame.sectors == telemetry::Sectors::the_games && sectors.loss(weakest) > worth_a_word
        && sectors.stands_out(weakest) && !tick.lap->notes.was_hindered && !by_sector.was_told_slow(weakest)
        && !told_.contains(place))
        return lines.add(line("lap.weakest_sector", Priority::medium, 7,
                              {{"sector_num", std::to_string(weakest + 1)},
                               {"delta", seconds_phrase(sectors.loss(weakest))}}),
                         [place](LapSummary& self) { self.told_.insert(place); });
    lines.add(line("lap.pace_summary", Priority::low, 5, pace));
}

void LapSummary::judge(const Tick& tick, Lines& lines, Analyses& all) {
    const LapResult& lap = *tick.lap;
    if (!lap.was_timed_whole() || !lap.notes.is_valid || tick.wet) return;
    if (lap.driven.was_out_lap) {
        if (tick.may_be_race()) return;
        coaching::CoachingMessage done = line("lap.outlap_done", Priority::low, 5);
        done.category += ":out_lap";  // the time of the next lap must not have to wait for this one
        return lines.add(std::move(done));
    }
    if (lap.driven.visited_pit_lane) return;
    const NamedValue time{"lap", lap_time_phrase(milliseconds(lap.driven.lap_time))};
    if (!lap.best_before)
        return lines.add(time_line(tick, "lap.first_lap_baseline",
                                   {{"lap", exact_lap_time(milliseconds(lap.driven.lap_time))}}));
    const double gain = lap.best_before->best_lap_time - lap.driven.lap_time;
    if (gain <= 0) return summarise_slower_lap(tick, all.get<SectorComparison>(), lines);
    if (!lap.celebrated)
        lines.add(line(tick.qualifying ? "lap.pb_qualifying" : "lap.pb_other", Priority::high, 6,
                       {time, {"delta", seconds_phrase(milliseconds(gain))}}, Trigger::lap_personal_best));
}

}
