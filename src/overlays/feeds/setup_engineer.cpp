#include "overlays/feeds/setup_engineer.h"

namespace overlays {

std::optional<SetupEngineerData> setup_engineer_data(const std::optional<setups::Findings>& findings) {
    constexpr std::array<float, 4> cost_by_severity{5, 10, 20, 35};
    if (!findings) return std::nullopt;
    SetupEngineerData data;
    float health = 100;
    for (const setups::SetupIssue& issue : findings->issues) {
        const auto severity = static_cast<std::uint32_t>(issue.severity);
        data.recommendations.push_back({.category = setups::in_capitalised_words(name_of(issue.category)),
                                        .issue = issue.description,
                                        .recommendation = issue.recommendation,
                                        .priority = 3 - severity,
                                        .delta_value = {}});
        health -= cost_by_severity[severity];
    }
    // On cold tyres most rules are silent, which is no clean bill of health.
    if (findings->window.tires_warm()) data.health = std::max(health, 0.0F);
    return data;
}

}
