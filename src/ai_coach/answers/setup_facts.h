#pragma once
#include "ai_coach/answers/session_summary.h"
#include "database/setups/issues.h"
#include "database/setups/plans.h"
#include "setups/issues/findings.h"
#include "setups/seat.h"

namespace ai_coach {

// `planned`: for this car and track; empty where he can change no setup
[[nodiscard]] SessionSummary::Setup setup_facts(const std::optional<setups::Findings>& found,
                                                const database::SetupPlan& planned, const Texts& texts,
                                                bool imperial);

// That setup files for this weather have made on this car and track. `all`: the newest first
[[nodiscard]] std::vector<SessionSummary::Setup::Change> changes_made(
    std::span<const database::AppliedSetupIssue> all, const setups::Seat& seat, std::string_view weather,
    const std::vector<std::string>& names_of_car, const Texts& texts);

}
