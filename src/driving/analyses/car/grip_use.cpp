/*
 * Records in each tick the highest sideways load held in the current corner, and on judging a
 * corner compares it with the best of earlier passes there. The best is first scaled by how much
 * of their bests the corners have reached lately, so that a slower road is not blamed on the
 * driver. A line needs low use of the same corner on two laps in a row.
 */
#include "driving/analyses/car/grip_use.h"

#include "base/statistics.h"
#include "base/texts.h"
#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "tracks/corner_position.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace driving {

bool GripUse::matters(const Tick& tick) {
    return !tick.wet && !tick.takes_it_easy && tick.frame.lap_number >= 2;
}

// What the tires have held for a moment: a blow throws the car about for less.
float GripUse::leaned_on(const Tick& tick) {
    constexpr double moment_s = 0.25;
    lately_.emplace_back(tick.now, std::isfinite(tick.frame.g_lat) ? std::fabs(tick.frame.g_lat) : 0);
    while (lately_.size() > 1 && lately_[1].first <= tick.now - moment_s) lately_.pop_front();
    // The smallest value of the last quarter second counts, so a peak of a single tick is lost
    // among its lower neighbours. The loop above keeps one sample as old as the window, so that
    // the whole of it is covered.
    return std::ranges::min(lately_ | std::views::values);
}

void GripUse::observe(const Tick& tick) {
    const float leaned = leaned_on(tick);
    if (spin_.step(tick.frame, tick.now)) {
        now_.clear();  // the car was thrown about, not leaned on
        after_spin_.start(tick.now);
    }
    const auto before =
        std::exchange(corner_, tick.in_corner ? std::optional(tick.in_corner->corner_number) : std::nullopt);
    if (!corner_) return;
    float& most = now_[*corner_];
    // Entering a corner starts from zero, so nothing remains of a pass that was not judged.
    if (before != corner_) most = 0;
    most = std::max(most, leaned);
}

// Harder tires, or a road that got damp, leave less of the best in every corner alike.
float GripUse::grip_today() const {
    constexpr std::size_t fewest = 5;
    // With fewer than five corners known, the best is expected in full.
    if (last_shares_.size() < fewest) return 1;
    std::vector<double> shares;
    for (const auto& [corner, share] : last_shares_) shares.push_back(share);
    // The median keeps a few badly driven corners from lowering what is expected. At 0.9, a best
    // of 1.5 g becomes 1.35 g, and the driver is told below about 1.15 g.
    return static_cast<float>(*median(std::move(shares)));
}

void GripUse::judge(const Tick& tick, Lines& lines) {
    constexpr float a_corner = 0.8F, enough = 0.85F, far_too_little = 0.75F;  // g, of the best
    const names::CornerDefinition& corner = tick.corner->corner;
    const float used = std::exchange(now_[corner.corner_number], 0.0F);
    if (tick.is_behind_slower_car()) return;
    float& best = best_[corner.corner_number];
    // Noted before the returns below, so that a pass too slow to be judged still tells of the grip
    // today.
    if (best >= a_corner) last_shares_[corner.corner_number] = std::min(used / best, 1.0F);
    if (used < a_corner) return;
    // The share must be taken before best is raised, or a new best would be measured against
    // itself.
    if (tick.corner->lap_valid && best >= a_corner) shares_.add(std::min(used / best, 1.0F));
    if (tick.corner->lap_valid) best = std::max(best, used);
    const float there = best * grip_today();
    if (best < a_corner || used >= enough * there || tick.may_be_race()) return;  // there may be a car ahead
    // Once, he may only be on his way home.
    const std::int32_t lap = tick.frame.lap_number,
                       before = std::exchange(low_on_[corner.corner_number], lap);
    // The line's own pause is asked last, because asking starts it: a pass that the other
    // conditions rule out must not use it up.
    if (before + 1 != lap || !after_spin_.is_due(tick.now) || !line_.start_if_due(tick.now)) return;

    const bool is_far = used < far_too_little * there;
    const std::string percent = fmt::format("{:.0f}", 100 * used / there);
    lines.add({.key = is_far ? "grip.high" : "grip.medium",
               .values = {{"corner", tracks::corner_label(tick.texts, corner, tick.coaching.corner_naming)},
                          {"util", percent}},
               .priority = is_far ? coaching::Priority::high : coaching::Priority::medium,
               .expiry_s = 6,
               .reason = tick.texts.translate("reason.physics.loaded_harder_earlier", {{"pct", percent}})});
}

void GripUse::publish(const Tick&, DrivingSnapshot& snapshot) const {
    snapshot.figures.grip_used = shares_.value();
}

}
