#pragma once
#include "setups/issues/sample_window.h"
#include "setups/issues/setup_issue.h"

namespace database {
struct BalanceEvidence;
}

namespace setups {

struct Seat;

// What one pass of the rules found, and in what.
struct Findings {
    IssueList issues;
    SetupMetrics window;
    std::optional<float> samples_per_lap;
};

// The slides that the pass rested on. `source`: "live" or "seed".
[[nodiscard]] database::BalanceEvidence balance_evidence_row(const Findings& findings, const Seat& seat,
                                                             std::optional<std::int64_t> session,
                                                             std::string source);

}
