#pragma once
#include "setups/issues/findings.h"

namespace overlays {

struct SetupRecommendationData {
    std::string category, issue, recommendation;
    std::uint32_t priority = 0;
    std::optional<float> delta_value;
};
constexpr auto description(Of<SetupRecommendationData>) {
    using R = SetupRecommendationData;
    return record("SetupRecommendationData", field<&R::category>(), field<&R::issue>(),
                  field<&R::recommendation>(), field<&R::priority>(), field<&R::delta_value>());
}

struct SetupEngineerData {
    std::vector<SetupRecommendationData> recommendations;
    std::optional<float> health;  // 0 to 100
};
constexpr auto description(Of<SetupEngineerData>) {
    using R = SetupEngineerData;
    return record("SetupEngineerData", field<&R::recommendations>(), field<&R::health>());
}

// None before the first pass of the setup rules.
[[nodiscard]] std::optional<SetupEngineerData> setup_engineer_data(
    const std::optional<setups::Findings>& findings);

}
