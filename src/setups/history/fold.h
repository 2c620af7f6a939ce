#pragma once
#include "database/setups/history.h"
#include "driving/setup_figures.h"
#include "setups/conditions.h"
#include "setups/evidence/collector.h"
#include "setups/seat.h"

namespace setups {

// The kerb strikes of one lap. Severities go from 0 to 1.
struct KerbStrikes {
    std::uint32_t samples = 0;
    float mean_severity = 0, peak_severity = 0;
};

// All that a lap has shown of the car.
struct LapObservation {
    const telemetry::TelemetryData& at_line;
    evidence::LapEvidence evidence = {};
    std::optional<driving::CornerSpeeds> corner_speeds = {};
    std::optional<float> steering_response_delay_ms = {};
    KerbStrikes kerbs = {};
    std::optional<float> fuel_used = {};  // l
};

// The lap weighs a tenth. A figure that is not finite or not plausible is left out.
void fold_lap_into_history(database::SetupHistoryRecord& history, const LapObservation& lap);

// Keeps the stored history up to date: one row for a car, a track and the conditions.
class HistoryKeeper {
public:
    void add_lap(database::Database& db, const Seat& seat, std::int64_t session, const LapObservation& lap);

private:
    std::pair<Seat, std::string> context_;
    std::set<std::string> told_;  // in this context
};

// Gives the session's setup snapshots the pace that was driven on them.
void attach_session_outcome(database::Database& db, const Seat& seat, std::int64_t session);

}
