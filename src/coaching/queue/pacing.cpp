/*
 * Turns the coach's settings into the numbers that limit how much is said. intensity_of picks a
 * row for the chosen tier, pacing_for turns it into intervals, cooldowns and caps that stay usable
 * when a value is negative or not finite, and base_cooldown_s scales the category cooldown by
 * priority. Nothing is shared: each step works on values alone.
 */
#include "coaching/queue/pacing.h"

#include "base/log.h"
#include "base/row_for.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

namespace coaching {

// With a category cooldown of 30 s the four priorities give 0, 30, 45 and 60 s.
double Pacing::base_cooldown_s(Priority priority) const {
    constexpr std::array<double, 4> factors{0, 1, 1.5, 2};
    return category_cooldown_s * row_for(factors, priority);
}

Intensity intensity_of(const settings::CoachingConfig& config) {
    const LevelTiers levels = level_intensity_tiers(config);
    switch (coaching_tier(config)) {
        case Tier::conservative: return {4, 2, 4, levels, 180, 180};
        case Tier::balanced: return {3, 1, 6, levels, 120, 120};
        case Tier::aggressive: break;
    }
    return {2, 0.5, 9, levels, 60, 60};
}

Pacing pacing_for(const Intensity& intensity) {
    // The finite test must come first: std::max would hand a NaN through, and an infinite pause
    // would never end.
    const auto at_least = [](double value, double least, double otherwise) {
        return std::isfinite(value) ? std::max(value, least) : otherwise;
    };
    Pacing pacing;
    pacing.min_interval_s = at_least(intensity.min_interval_s, 0.1, 3);
    const double multiplier = intensity.cooldown_multiplier;
    // Multiplier 2 gives 60 s and 0.5 gives 15 s; 0.01 is raised to 0.1, so 3 s, while 0, a
    // negative or a NaN counts as 1.
    pacing.category_cooldown_s = pacing.corner_cooldown_s =
        30 * (std::isfinite(multiplier) && multiplier > 0 ? std::max(multiplier, 0.1) : 1);
    // Raised to 1 before the cast, as a negative number would become a huge unsigned limit.
    pacing.rate_limit = static_cast<std::size_t>(std::max(intensity.lines_per_minute, 1));
    pacing.speech_limit_s = 3 * static_cast<double>(pacing.rate_limit);
    pacing.repeat_cooldown_s = at_least(intensity.repeat_cooldown_s, 1, 120);
    pacing.super_cat_cooldown_s = at_least(intensity.super_cat_cooldown_s, 1, 120);

    const auto weight = [&](std::size_t level) { return static_cast<int>(intensity.levels[level]) + 1; };
    for (std::size_t level = 1; level < pacing.per_level_caps.size(); ++level) {
        std::size_t& cap = pacing.per_level_caps[level];
        // Weight 2 leaves the default cap as it is. The 2 comes off last, so that the unsigned sum
        // does not wrap: cap 2 with weight 1 gives 1.
        cap = std::max<std::size_t>(cap + static_cast<std::size_t>(weight(level)) - 2, 1);
    }
    const int technique = weight(1) + weight(2) + weight(3), modules = weight(4) + weight(5);
    // With all weights at 2, modules are 4 and technique is 6: the share is 0.25 * 4 / 2 = 0.5,
    // and 4 / 2 gives 2 lines a lap, the defaults of Pacing.
    pacing.dynamic_share = 0.25 * modules / (technique / 3.0);
    pacing.dynamic_lines_per_lap = std::clamp(static_cast<int>(std::lround(modules / 2.0)), 1, 3);

    log_info("[LOOP] CVX-6299 dynamic share ratio={:.2f} lines_per_lap={}", pacing.dynamic_share,
             pacing.dynamic_lines_per_lap);
    const auto of_levels = [](const auto& values) {
        return fmt::join(values.begin() + 1, values.end(), ",");
    };
    // A named array, because fmt::join keeps iterators into it until the log line is written.
    std::array<int, 7> levels{};
    std::ranges::transform(intensity.levels, levels.begin(),
                           [](Tier tier) { return static_cast<int>(tier); });
    log_info(
        "Message queue intensity set: min_interval={:.1f}s, category_cooldown={:.1f}s, "
        "corner_cooldown={:.1f}s, "
        "rate_limit={}/min, speech_limit={:.1f}s/min, per_level_intensity(L1-L6)=[{}], "
        "per_level_caps(L1-L6)=[{}], repeat_cooldown={:.0f}s, super_cat_cooldown={:.0f}s",
        pacing.min_interval_s, pacing.category_cooldown_s, pacing.corner_cooldown_s, pacing.rate_limit,
        pacing.speech_limit_s, of_levels(levels), of_levels(pacing.per_level_caps), pacing.repeat_cooldown_s,
        pacing.super_cat_cooldown_s);
    return pacing;
}

}
