/*
 * Turns a finished corner sample into a database row, measures and a loss against the driver's
 * best. The bests are kept apart for dry and wet, and for the whole corner and the part behind its
 * apex. Each pass also goes into the mean loss of its corner, from which the worst three are
 * ranked anew. score_of() then makes a score from the loss, where there is one.
 */
#include "driving/corners/corner_scores.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>

namespace driving {
namespace {

float percent(std::uint32_t part, std::uint32_t all) {
    return 100.0F * static_cast<float>(part) / static_cast<float>(all);
}

database::CornerMeasures measures_of(const CornerSampler& corner) {
    // An even split stands in when no frame told the load.
    database::CornerMeasures measures{.front_load_ratio = 0.5F};
    measures.slip_balance = static_cast<float>(corner.slip_balance_sum / corner.samples);
    if (corner.front_share_samples == 0) return measures;
    const double mean = corner.front_share_sum / corner.front_share_samples;
    // Shares of 0.4 and 0.6 have mean 0.5 and mean square 0.26, so the variance is 0.01 and the
    // variation 0.1.
    const double variance = corner.front_share_squares / corner.front_share_samples - mean * mean;
    measures.front_load_ratio = static_cast<float>(mean);
    // Rounding can push the variance of nearly equal shares just below zero, whose root would be
    // NaN.
    measures.weight_transfer_variation = static_cast<float>(std::sqrt(std::max(variance, 0.0)));
    return measures;
}

database::CornerPerformance row_of(const CornerSampler& corner, const CornerScores::Driven& driven) {
    database::CornerPerformance row{.track_name = driven.track,
                                    .car_name = driven.car,
                                    .corner_number = corner.corner.corner_number,
                                    .corner_name = corner.corner.corner_name,
                                    .entry_speed = corner.entry_speed,
                                    .apex_speed = corner.lowest_speed,
                                    .exit_speed = corner.exit_speed,
                                    .brake_point_distance = corner.brake_point.value_or(0),
                                    .apex_distance = corner.apex_distance.value_or(0),
                                    .gear_at_apex = corner.gear_at_apex.value_or(0)};
    // Left absent when not known throughout, which keeps the bands in score_of() at unknown.
    if (corner.knows_tc) row.tc_activation_pct = percent(corner.tc_samples, corner.samples);
    row.abs_activation_pct = percent(corner.abs_samples, corner.samples);
    row.time_in_corner = static_cast<float>(corner.seconds());
    return row;
}

}

std::optional<float> CornerScores::loss_against(std::map<std::uint8_t, double>& all, double time,
                                                const CornerPass& pass) {
    // seconds() gives 0 when the entry or the exit was not seen; such a time would become an
    // unbeatable best.
    if (time <= 0) return std::nullopt;
    const auto best = all.find(pass.corner.corner_number);
    const auto loss =
        best != all.end() ? std::optional(static_cast<float>(time - best->second)) : std::nullopt;
    // Without a best, the -1 lets the first valid time in. With a best of 5.0 s, a 4.8 returns
    // -0.2 and replaces it. On an invalid lap the time is compared but not kept.
    if (pass.lap_valid && loss.value_or(-1) < 0) all[pass.corner.corner_number] = time;
    return loss;
}

// Needs a corner with at least one sample, since shares and means are divided by that number.
CornerPass CornerScores::judge(const CornerSampler& corner, const Driven& driven) {
    const std::uint8_t number = corner.corner.corner_number;
    CornerPass pass{.corner = corner.corner,
                    .row = row_of(corner, driven),
                    .measures = measures_of(corner),
                    .lap_valid = !corner.lap_invalid};
    const double time = corner.seconds();
    // On a lap on which the weather turns, both losses stay absent and no best changes.
    if (!driven.weather_turned) {
        Bests& bests = bests_[driven.is_wet];
        pass.loss = loss_against(bests.whole, time, pass);
        // Has a best of its own, which may come from another pass than that of the whole corner.
        pass.loss_behind_apex = loss_against(bests.behind_apex, corner.seconds_behind_apex(), pass);
    }
    pass.row.time_loss_vs_pb = pass.loss.value_or(0);
    log_info(
        "[CORNER_SCORE] Corner pass complete: {} (T{}), entry={:.1f}, apex={:.1f}, exit={:.1f}, "
        "time={:.3f}s, loss={:.3f}s",
        pass.row.corner_name, number, pass.row.entry_speed, pass.row.apex_speed, pass.row.exit_speed, time,
        pass.row.time_loss_vs_pb);

    Losses& losses = losses_[number];
    ++losses.passes;
    // A pass without a comparison adds 0, and a new best adds a negative loss, which lowers the
    // mean.
    losses.sum += pass.row.time_loss_vs_pb;
    rank();
    return pass;
}

void CornerScores::rank() {
    // Emptied first, because fewer than three corners may lose more than 0.01 s on average, and
    // the other places must then stay empty.
    worst_three_ = {};
    std::ranges::transform(worst_corners(worst_three_.size(), 0.01F), worst_three_.begin(),
                           [&](std::uint8_t number) {
                               return CornerLoss{number, losses_[number].mean()};
                           });
}

std::vector<std::uint8_t> CornerScores::worst_corners(std::size_t most, float least_loss) const {
    std::vector<std::pair<float, std::uint8_t>> corners;
    for (const auto& [number, losses] : losses_)
        if (losses.mean() > least_loss) corners.emplace_back(-losses.mean(), number);
    std::ranges::sort(corners);
    std::vector<std::uint8_t> worst;
    for (const auto& [loss, number] : corners)
        if (worst.size() < most) worst.push_back(number);
    return worst;
}

std::optional<CornerScore> score_of(const CornerPass& pass) {
    if (!pass.loss) {
        log_info("[CORNER_SCORE] Corner {} completed but no own-best reference yet - skipping score",
                 pass.corner.corner_number);
        return std::nullopt;
    }
    // Each second lost costs five points: 0.4 s gives 8, and 2 s or more gives 0. A pass faster
    // than the best would exceed 10 and is cut to it.
    CornerScore score{.corner_number = pass.corner.corner_number,
                      .corner_name = pass.corner.corner_name,
                      .score = std::clamp(10 - 5 * *pass.loss, 0.0F, 10.0F),
                      .delta = *pass.loss};
    // With 15 % the bands are 1, 0, 1.
    if (const auto tc = pass.row.tc_activation_pct)
        score.tc_bands = {std::uint8_t{*tc < 20}, std::uint8_t{*tc < 10}, std::uint8_t{*tc < 30}};
    log_info("[CORNER_SCORE] Updated: corner={}, name={}, score={:.1f}, delta={:.3f}", score.corner_number,
             score.corner_name, score.score, score.delta);
    return score;
}

}
