#pragma once
#include "database/setups/history.h"
#include "setups/issues/sample_window.h"

namespace setups {

struct HistoryMetrics {
    SetupMetrics window;
    std::optional<float> samples_per_lap;
};

// The history as the rules would see ten of its average laps. Without a lap time it has no events: the rules
// count some of them by the sample. What it does not keep is unmeasured.
[[nodiscard]] HistoryMetrics history_as_metrics(const database::SetupHistoryRecord& history,
                                                std::optional<double> lap_time, SessionKind session,
                                                TyreCondition tyres);

}
