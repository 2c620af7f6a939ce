#pragma once
#include "settings/sections/coaching.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

// What the user allows the coach to say, and how much of it.
namespace coaching {

enum class Tier : std::uint8_t { conservative, balanced, aggressive };
[[nodiscard]] std::optional<Tier> coaching_intensity_from_str(std::string_view label);
[[nodiscard]] Tier coaching_tier(const settings::CoachingConfig& config);

// How much longer than usual an analysis waits between two lines.
[[nodiscard]] constexpr double cooldown_factor(Tier tier) {
    return tier == Tier::conservative ? 2 : tier == Tier::balanced ? 1 : 0.5;
}

// Of the levels 1 to 6, at the places of their numbers. One without a label of its own has the general tier.
using LevelTiers = std::array<Tier, 7>;
[[nodiscard]] LevelTiers level_intensity_tiers(const settings::CoachingConfig& config);

// Whether lines of that level and category may be offered at all. A refusal stands in the log once a run.
[[nodiscard]] bool coaching_level_category_allowed(const settings::CoachingConfig& config, int level,
                                                   std::string_view category);

// The same answers for the loop, which asks many times a tick: each is worked out once. Made anew for each
// snapshot of the settings, which has to outlive it.
class AllowedTopics {
public:
    explicit AllowedTopics(const settings::CoachingConfig& config) : config_(&config) {}
    [[nodiscard]] bool allows(int level, std::string_view category);

private:
    const settings::CoachingConfig* config_;
    std::array<std::map<std::string, bool, std::less<>>, 7> known_;  // by level
};

}
