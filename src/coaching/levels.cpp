/*
 * Reads the coaching settings into tiers and into a yes or no for a level and category. Missing or
 * unknown labels fall back, a level's to the general tier and the general one to balanced.
 * Permission is looked up from the coarse to the fine: the whole coach, the level, then the
 * category. AllowedTopics keeps each answer, so a later change in the same settings would go
 * unseen.
 */
#include "coaching/levels.h"

#include "base/log.h"
#include "base/row_for.h"
#include "base/text.h"

#include <algorithm>
#include <string>

namespace coaching {

std::optional<Tier> coaching_intensity_from_str(std::string_view label) {
    using Labels = std::array<std::string_view, 3>;
    constexpr std::array labels{Labels{"conservative", "beginner", "low"},
                                Labels{"balanced", "intermediate", "medium"},
                                Labels{"aggressive", "advanced", "high"}};
    const std::string wanted = lower(label);
    for (const Tier tier : {Tier::conservative, Tier::balanced, Tier::aggressive}) {
        const auto& own = row_for(labels, tier);
        if (std::ranges::find(own, wanted) != own.end()) return tier;
    }
    return std::nullopt;
}

Tier coaching_tier(const settings::CoachingConfig& config) {
    return coaching_intensity_from_str(config.intensity).value_or(Tier::balanced);
}

LevelTiers level_intensity_tiers(const settings::CoachingConfig& config) {
    const Tier general = coaching_tier(config);
    LevelTiers tiers;
    // Place 0 belongs to no level and keeps the general tier.
    tiers.fill(general);
    for (std::size_t level = 1; level < tiers.size(); ++level)
        if (const auto own = config.levels.find(std::to_string(level)); own != config.levels.end())
            tiers[level] = coaching_intensity_from_str(own->second.intensity).value_or(general);
    return tiers;
}

bool coaching_level_category_allowed(const settings::CoachingConfig& config, int level,
                                     std::string_view category) {
    // Returns false so that it can end an || chain. The key leaves out the reason, so a second
    // reason for the same pair stays untold.
    const auto refuse = [&](std::string_view reason) {
        if (first_time(fmt::format("coaching gate {} {}", level, category)))
            LogTarget{"corvex_lumora_lib::config"}.info("[COACHING_GATE] Level {} category '{}' refused: {}",
                                                        level, category, reason);
        return false;
    };
    if (!config.enabled) return false;
    const auto own = config.levels.find(std::to_string(level));
    // Without an entry only level 1 may speak; a category that is missing from an enabled level is
    // allowed.
    if (own == config.levels.end()) return level == 1 || refuse("level not in config");
    if (!own->second.enabled) return refuse("level disabled");
    const auto chosen = own->second.categories.find(std::string(category));
    return chosen == own->second.categories.end() || chosen->second || refuse("category set to false");
}

bool AllowedTopics::allows(int level, std::string_view category) {
    // at() throws for a level outside 0 to 6.
    auto& known = known_.at(static_cast<std::size_t>(level));
    auto answer = known.find(category);
    if (answer == known.end())
        answer = known.emplace(category, coaching_level_category_allowed(*config_, level, category)).first;
    return answer->second;
}

}
