/*
 * Adds up the driver's best sector times of the session and says now and then how much the best
 * lap lacks to that sum. judge() takes in a finished lap if it qualifies, updates the best lap and
 * the best sectors, and hands a gain that is news to tell(), which looks for the sector with the
 * most left in it. time() and shown_gain() read the same state and return nothing until a lap has
 * counted, whereas tell() needs both bests to be set.
 */
#include "driving/analyses/laps/optimal_lap.h"

#include "base/texts.h"
#include "driving/laps/lap_result.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::Priority;

namespace {

constexpr double worth_a_word = 0.05, hardly_another = 0.01;  // s

// Some games split a lap wrongly: a sector of nothing, or one that repeats the last.
bool are_plausible(const std::array<double, 3>& sectors, double lap_time) {
    constexpr double shortest = 2, same = 0.0005;
    // Neighbours are compared, the first and third sector are not: 30.0, 30.0, 25.0 is refused,
    // 30.0, 25.0, 30.0 passes.
    return std::ranges::all_of(sectors, [&](double s) { return s >= shortest && s < lap_time; })
           && std::fabs(sectors[1] - sectors[0]) >= same && std::fabs(sectors[2] - sectors[1]) >= same;
}

struct Tier {
    std::string_view key;
    Priority priority;
    double expiry_s;
};
Tier tier_of(double gain) {
    if (gain < 0.2) return {"optimal.tier1_close", Priority::low, 6};
    if (gain < 0.5) return {"optimal.tier2_meaningful", Priority::medium, 8};
    return {"optimal.tier3_large", Priority::high, 10};
}

}

std::optional<double> OptimalLap::time() const {
    if (!best_sectors_) return std::nullopt;
    const auto& [s1, s2, s3] = *best_sectors_;
    return s1 + s2 + s3;
}

std::optional<double> OptimalLap::shown_gain(std::optional<double> best_ever) const {
    if (!best_lap_) return std::nullopt;
    // Without an older best the sum alone counts. With a best lap of 90.0, a sum of 89.7 and an
    // older best of 89.5 the gain is 0.5.
    const double gain = best_lap_->time - std::min(*time(), best_ever.value_or(best_lap_->time));
    return gain > worth_a_word ? std::optional(gain) : std::nullopt;
}

void OptimalLap::judge(const Tick& tick, Lines& lines) {
    const LapResult& lap = *tick.lap;
    if (!lap.notes.is_valid || lap.driven.was_out_lap || tick.wet || !lap.sectors
        || !are_plausible(*lap.sectors, lap.driven.lap_time))
        return;
    if (!best_lap_ || lap.driven.lap_time < best_lap_->time)
        best_lap_ = BestLap{lap.driven.lap_time, *lap.sectors};
    if (!best_sectors_) best_sectors_ = lap.sectors;
    for (std::size_t i = 0; i < best_sectors_->size(); ++i)
        (*best_sectors_)[i] = std::min((*best_sectors_)[i], (*lap.sectors)[i]);
    const double gain = best_lap_->time - *time();
    // After 0.30 has been told, 0.305 is no news but 0.32 is. The cooldown is asked last, so that
    // a gain that is no news does not start it.
    const bool is_news = gain > worth_a_word && std::fabs(gain - told_gain_) > hardly_another;
    if (!is_news || !rest_.start_if_due(tick.now, tick.cooldown_factor())) return;
    told_gain_ = gain;
    tell(tick, lines, gain);
}

void OptimalLap::tell(const Tick& tick, Lines& lines, double gain) const {
    constexpr double worth_a_sector = 0.2, noticeable = 0.01;  // s
    // Measured against the sectors of the best lap itself. That lap went into the best sectors
    // too, so this is not negative.
    const auto loss = [&](std::size_t i) { return best_lap_->sectors[i] - (*best_sectors_)[i]; };
    std::size_t weakest = 0;
    for (std::size_t i = 1; i < best_sectors_->size(); ++i)
        if (loss(i) > loss(weakest)) weakest = i;

    const Tier tier = tier_of(gain);
    coaching::CoachingMessage line{.key = std::string(tier.key),
                                   .values = {{"gap", fmt::format("{:.2f}", gain)}},
                                   .priority = tier.priority,
                                   .expiry_s = tier.expiry_s};
    if (gain >= worth_a_sector && loss(weakest) > noticeable) {
        std::string there = fmt::format("{:.2f}", loss(weakest));
        // Equal when rounded means that the whole gain lies in this one sector. The gap must still
        // be the first value here.
        line.key = there == line.values[0].value ? "optimal.one_sector" : "optimal.sector_focus";
        line.values.push_back(
            {"sector", tick.texts.translate(fmt::format("consistency.type_s{}", weakest + 1))});
        line.values.push_back({"avail", std::move(there)});
    }
    lines.add(std::move(line));
}

}
