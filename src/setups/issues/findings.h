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
    // Of the whole run, the newest first: the last minute may lack the corners in which they show.
    struct OfRun {
        IssueList for_garage;     // what he can change there
        IssueList without_lever;  // slides against which nothing can be changed, there neither
    };

    IssueList issues;
    SetupMetrics window;
    std::optional<float> samples_per_lap;
    OfRun of_run = {};
};

// The slides that the pass rested on. `source`: "live" or "seed".
[[nodiscard]] database::BalanceEvidence balance_evidence_row(const Findings& findings, const Seat& seat,
                                                             std::optional<std::int64_t> session,
                                                             std::string source);

}
