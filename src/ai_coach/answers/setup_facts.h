#pragma once
#include "ai_coach/answers/session_summary.h"
#include "database/setups/plans.h"
#include "setups/issues/findings.h"

namespace ai_coach {

// `waiting`: for the next setup file
[[nodiscard]] SessionSummary::Setup setup_facts(const std::optional<setups::Findings>& found,
                                                std::span<const database::SetupPlanChange> waiting,
                                                const Texts& texts, bool imperial);

}
